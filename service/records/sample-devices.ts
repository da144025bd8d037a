/*
 * Gives a fixed list of three translator devices and serves their pictures. The addresses in the
 * list lead to the endpoint that the same call registers, which draws an SVG in the shell colour
 * of the model named in the path.
 */
import type { Endpoints } from '../endpoints'
import type { TranslatorDevice } from './devices'

const PATH = '/files/devices'

/**
 * The keys are the model names used in the picture addresses. A model without an entry gets a 404,
 * so a new device needs its colour here as well.
 */
const shells: Record<string, string> = {
  A1: '#eef1f5',
  A2: '#5b6b80',
  A4: '#20242c',
}

/** Translator devices with drawn pictures, so that the service needs none of its own. */
export function registerSampleDevices({ http, origin }: Endpoints): TranslatorDevice[] {
  http(`${PATH}/*`, ({ path }) => {
    // A path that ends in A4.svg gives the key A4 and the colour #20242c.
    const shell = shells[/(\w+)\.svg$/.exec(path)?.[1] ?? '']
    if (!shell) return { status: 404, body: 'Not found' }
    return { headers: { 'Content-Type': 'image/svg+xml' }, body: draw(shell) }
  })
  // The address must keep the form that the pattern above reads, the model followed by .svg.
  const icon = (model: string) => `${origin}${PATH}/${model}.svg`

  return [
    {
      productName: 'Vessla A4',
      deviceId: 'A4-30518821',
      deviceIcon: icon('A4'),
      color: 'Graphite',
      version: '3.4.2',
      activeTime: '2026-03-18 10:24:09',
      warrantyTime: '2027-03-17',
      extensionTime: '2028-03-17',
    },
    {
      productName: 'Vessla A1',
      deviceId: 'A1-10077345',
      deviceIcon: icon('A1'),
      color: 'Pearl',
      version: '2.9.0',
      activeTime: '2025-11-02 19:40:55',
      warrantyTime: '2026-11-01',
    },
    {
      productName: 'Vessla A2',
      deviceId: 'A2-20446190',
      deviceIcon: icon('A2'),
      color: 'Slate',
      version: '2.9.0',
      activeTime: '2026-01-20 08:15:30',
      warrantyTime: '2027-01-19',
    },
  ]
}

const draw = (shell: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="160" height="160" viewBox="0 0 160 160"><rect x="50" y="14" width="60" height="132" rx="14" fill="${shell}" stroke="#c4cedb" stroke-width="2"/><rect x="57" y="24" width="46" height="76" rx="6" fill="#0f1c30"/><g stroke-linecap="round" stroke-width="5"><path d="M66 44h28" stroke="#7db7ff"/><path d="M66 58h18" stroke="#7db7ff"/><path d="M66 76h24" stroke="#fff"/></g><circle cx="80" cy="122" r="11" fill="#0078ff"/></svg>`
