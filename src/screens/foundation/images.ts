/**
 * Merges two pictures on a canvas of the background's natural size, once both have loaded; if
 * either fails, the merge rejects.
 */
function loadImage(address: string) {
  return new Promise<HTMLImageElement>((resolve, reject) => {
    const image = new Image()
    // Must be set before `src`. Without it a picture from another origin would taint the canvas,
    // and `toDataURL` would throw.
    image.crossOrigin = 'anonymous'
    image.onload = () => resolve(image)
    image.onerror = reject
    image.src = address
  })
}

/** Lays the foreground over the background, stretched to its size; gives a PNG data address. */
export async function mergeTwoImages(backgroundAddress: string, foregroundAddress: string) {
  const [background, foreground] = await Promise.all([
    loadImage(backgroundAddress),
    loadImage(foregroundAddress),
  ])
  const canvas = document.createElement('canvas')
  canvas.width = background.naturalWidth
  canvas.height = background.naturalHeight
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No drawing surface for the merged picture')
  context.drawImage(background, 0, 0)
  context.drawImage(foreground, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/png')
}
