import { ref, watch } from 'vue'

/** Becomes true with its source and stays so: what is loaded on its first use then stays mounted. */
export function onceTrue(source: () => boolean) {
  const wasTrue = ref(false)
  watch(
    source,
    value => {
      if (value) wasTrue.value = true
    },
    { immediate: true },
  )
  return wasTrue
}
