import type { ObjectDirective } from 'vue'
import { getDirectionStyle } from '../foundation/text-direction'

function apply(element: HTMLElement, { value }: { value: string }) {
  if (value) Object.assign(element.style, getDirectionStyle(value))
}

/** `v-direction="langCode"`: lets a text run as its language does. */
export const vDirection: ObjectDirective<HTMLElement, string> = { mounted: apply, updated: apply }
