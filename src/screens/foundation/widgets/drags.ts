/** Text and links can be dragged, too. */
export const hasFiles = ({ dataTransfer }: DragEvent) =>
  dataTransfer?.types.includes('Files') ?? false

/** Whether the pointer is over the element: the events of a drag also come from everything inside. */
export function isOver(element: HTMLElement, { clientX, clientY }: MouseEvent) {
  const { left, right, top, bottom } = element.getBoundingClientRect()
  return clientX > left && clientX < right && clientY > top && clientY < bottom
}
