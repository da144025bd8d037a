/** A file as the user picked or dropped it; the same one picked twice is two. */
export interface PickedFile {
  uid: number
  name: string
  /** Bytes. */
  size: number
  /** MIME type as the system reports it; often empty. */
  type: string
  content: File
}

let picked = 0

export function toPickedFile(content: File): PickedFile {
  picked += 1
  const { name, size, type } = content
  return { uid: picked, name, size, type, content }
}
