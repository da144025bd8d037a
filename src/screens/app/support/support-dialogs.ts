import { defineStore } from 'pinia'
import { ref } from 'vue'

function useVisibility() {
  const visible = ref(false)
  const open = () => {
    visible.value = true
  }
  const close = () => {
    visible.value = false
  }
  return { visible, open, close }
}

export const useFeedbackDialog = defineStore('useFeedbackDialog', useVisibility)

/** The business consultation. */
export const useCompanyServiceModal = defineStore('useCompanyServiceModal', useVisibility)
