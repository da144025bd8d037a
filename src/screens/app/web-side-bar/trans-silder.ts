import { defineStore } from 'pinia'
import { ref } from 'vue'

/** Whether the navigation shows icons only; the same on every page. */
export const useTransSilderStore = defineStore('trans-silder', () => {
  const isCollapsed = ref(false)
  const toggleCollapse = () => {
    isCollapsed.value = !isCollapsed.value
  }
  const expand = () => {
    isCollapsed.value = false
  }
  const collapse = () => {
    isCollapsed.value = true
  }
  return { isCollapsed, toggleCollapse, expand, collapse }
})
