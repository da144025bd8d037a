/** Handlers by path: "/a/b" for exactly that path, "/a/*" for everything below it. The longest match wins. */
export class Routes<Handler> {
  private readonly handlers = new Map<string, Handler>()

  add(path: string, handler: Handler) {
    if (this.handlers.has(path)) throw new Error(`Two handlers for ${path}`)
    this.handlers.set(path, handler)
  }

  find(path: string) {
    const exact = this.handlers.get(path)
    if (exact) return exact
    for (let end = path.lastIndexOf('/'); end >= 0; end = path.lastIndexOf('/', end - 1)) {
      const handler = this.handlers.get(`${path.slice(0, end)}/*`)
      if (handler || end === 0) return handler
    }
    return undefined
  }
}
