import { launch } from './launch'

/** The system that the application runs as. */
export const system = launch.system ?? process.platform
export const isMac = system === 'darwin'
export const isWindows = system === 'win32'
