/** A text in pieces of so many characters, in which it is sent while it is being written. */
export function piecesOf(text: string, length: number) {
  const characters = [...text]
  return Array.from({ length: Math.ceil(characters.length / length) }, (_, place) =>
    characters.slice(place * length, (place + 1) * length).join(''),
  )
}
