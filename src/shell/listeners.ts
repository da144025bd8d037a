/** Those who want to hear of something, in the order in which they came. One that fails keeps it from nobody. */
export class Listeners<Message> {
  private readonly all = new Set<(message: Message) => void>()

  /** `failure` is logged with the error of a listener that fails. */
  constructor(private readonly failure: string) {}

  /** Gives the function that ends the subscription. */
  add(listener: (message: Message) => void) {
    this.all.add(listener)
    return () => {
      this.all.delete(listener)
    }
  }

  tell(message: Message) {
    for (const listener of this.all) {
      try {
        listener(message)
      } catch (error) {
        console.error(this.failure, error)
      }
    }
  }
}
