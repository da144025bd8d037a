/*
 * Stores finished files and serves them over HTTP. Publishing writes the bytes under a key and
 * returns an address made of key and name; the handler finds the file by the key and uses the name
 * only for the content type and the download.
 */
import type { Endpoints } from '../endpoints'
import type { Store } from '../store'

const PATH = '/files/results'

const types: Record<string, string> = {
  pdf: 'application/pdf',
  zip: 'application/zip',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
}

/**
 * One instance for each store, so that the route is registered once however many callers ask.
 */
const known = new WeakMap<Store, Results>()

/** Files that the service has made, under addresses that only their owner learns. */
export class Results {
  static of(endpoints: Endpoints) {
    const results = known.get(endpoints.store) ?? new Results(endpoints)
    known.set(endpoints.store, results)
    return results
  }

  private constructor(private readonly endpoints: Endpoints) {
    endpoints.http(`${PATH}/*`, ({ path }) => {
      const [key = '', name = ''] = path.slice(PATH.length + 1).split('/')
      // Keys with other characters, such as dots, are answered with 404 and never reach the store.
      const body = /^[\w-]+$/.test(key) ? endpoints.store.readFile(key) : undefined
      if (!body) return { status: 404, body: 'Not found' }
      const type = types[name.slice(name.lastIndexOf('.') + 1)] ?? 'application/octet-stream'
      return {
        headers: {
          'Content-Type': type,
          'Content-Disposition': `attachment; filename*=UTF-8''${name}`,
        },
        body,
      }
    })
  }

  /** Keeps a file and gives its address; the name is the one under which it is saved. */
  publish(key: string, name: string, content?: Buffer) {
    // Without content the file must already lie under the key, as an uploaded original does.
    if (content) this.endpoints.store.writeFile(key, content)
    return `${this.endpoints.origin}${PATH}/${key}/${encodeURIComponent(name)}`
  }
}
