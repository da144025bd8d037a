import { homedir } from 'node:os'
import { join } from 'node:path'

/** Where the service keeps what outlives a run: the user's cache folder of this system. */
export function cacheFolder() {
  const { env, platform } = process
  const home = homedir()
  const caches =
    platform === 'win32'
      ? (env.LOCALAPPDATA ?? join(home, 'AppData', 'Local'))
      : platform === 'darwin'
        ? join(home, 'Library', 'Caches')
        : (env.XDG_CACHE_HOME ?? join(home, '.cache'))
  return join(caches, 'translation-suite-service')
}
