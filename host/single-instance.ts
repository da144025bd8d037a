/*
 * Lets one process at a time own a data folder, by means of a lock file that contains its process
 * id. A process that finds the file taken sends its arguments and working folder over a local
 * socket to the owner, which passes them to `onSecond`. `release()` has to be awaited, as it may
 * still be delivering that message.
 */
import { createHash } from 'node:crypto'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

type OnSecond = (argv: string[], folder: string) => void

/** Whoever holds the file of a data folder is its one instance; a socket tells it of later ones. */
export class InstanceLock {
  #file: string | undefined
  #server: Server | undefined
  #notice: Promise<void> | undefined

  get held() {
    return this.#file !== undefined
  }

  acquire(userData: string, onSecond: OnSecond) {
    if (this.held) return true
    const file = join(userData, 'instance.lock')
    const address = socketAddress(userData)
    if (!takeFile(file)) {
      // Asking again doesn't announce this process a second time.
      this.#notice ??= notify(address)
      return false
    }
    this.#file = file
    this.#listen(address, onSecond)
    return true
  }

  #listen(address: string, onSecond: OnSecond) {
    // A socket file left by a holder that was killed would make listening fail. The lock is
    // already held here, so no live holder listens on it.
    if (process.platform !== 'win32') rmSync(address, { force: true })
    this.#server = createServer(socket => {
      let text = ''
      socket.setEncoding('utf8')
      socket.on('data', chunk => {
        text += chunk
      })
      socket.on('error', () => {})
      // The text may arrive in several chunks and is complete JSON only once the sender has ended.
      socket.on('end', () => {
        const [argv, folder] = JSON.parse(text)
        onSecond(argv, folder)
      })
    })
    this.#server.on('error', error => console.error('Second instances will go unnoticed:', error))
    this.#server.listen(address).unref()
  }

  async release() {
    await this.#notice
    this.#server?.close()
    if (this.#file) rmSync(this.#file, { force: true })
    this.#file = undefined
  }
}

function socketAddress(userData: string) {
  const name = `host-${createHash('sha256').update(userData).digest('hex').slice(0, 24)}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`)
}

function takeFile(file: string): boolean {
  try {
    // The flag `wx` fails if the file exists, so of two processes starting together just one
    // creates it.
    writeFileSync(file, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    // A folder that can't be written, or a full disk, stays so however often it is tried.
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') {
      // On a full disk the file may have been created without its content.
      rmSync(file, { force: true })
      throw error
    }
    // A file whose process has gone is removed, and the attempt starts afresh, as another process
    // may be quicker.
    if (isRunning(readHolder(file))) return false
    rmSync(file, { force: true })
    return takeFile(file)
  }
}

function readHolder(file: string) {
  try {
    return Number(readFileSync(file, 'utf8'))
  } catch {
    return 0
  }
}

function isRunning(pid: number) {
  // An empty or unreadable file gives 0. The own id can only stem from an earlier process that had
  // the same number.
  if (!pid || pid === process.pid) return false
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    // EPERM means that the process exists but belongs to somebody else.
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

function notify(address: string) {
  return new Promise<void>(resolve => {
    const socket = connect(address)
    // Destroying the socket leads to `close`, as an error does, so the promise resolves in any
    // case and never rejects.
    const patience = setTimeout(() => socket.destroy(), 1000)
    socket.on('error', () => {})
    socket.on('close', () => {
      clearTimeout(patience)
      resolve()
    })
    socket.resume().end(JSON.stringify([process.argv, process.cwd()]))
  })
}
