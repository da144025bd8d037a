import { computed } from 'vue'

/** Becomes true with its source and stays so: what is loaded on its first use then stays mounted. */
export const onceTrue = (source: () => boolean) => computed<boolean>(wasTrue => wasTrue || source())
