import type { PageOptions } from '../wire'
import { moveByDragRegions } from './drag'
import { createElectron } from './electron'
import { guardPage } from './guards'
import { type Channel, openChannel } from './messages'
import { tellRepaints } from './repaints'

/** The shell puts this script, its options and the preload script together, before a page's own code. */
declare const hostOptions: PageOptions
declare const hostPreload: (
  require: (name: string) => unknown,
  process: object,
  module: { exports: object },
  exports: object,
) => void

// Embedded frames get nothing, but the binding has to go there too. The empty document that a new
// window starts with has none.
const channel = openChannel(hostOptions.channel)
if (channel && window === window.top) start(channel)

function start(channel: Channel) {
  channel.post(['started', location.href])
  guardPage(channel)
  moveByDragRegions(channel)
  if (hostOptions.transparent) tellRepaints(channel)
  const electron = createElectron(channel)
  const process = { type: 'renderer', ...hostOptions.process }
  const module = { exports: {} }
  hostPreload(name => requireForPreload(name, electron), process, module, module.exports)
}

function requireForPreload(name: string, electron: object) {
  if (name === 'electron' || name === 'electron/renderer') return electron
  throw new Error(`not offered by the host layer: ${name} in a preload script`)
}
