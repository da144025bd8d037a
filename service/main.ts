import { join } from 'node:path'
import { SEED_PASSWORD, seeds } from './accounts/seeds'
import { cacheFolder } from './folders'
import { DEFAULT_PORT, startService } from './server'

const { SERVICE_PORT, SERVICE_DATA } = process.env

async function main() {
  const service = await startService({
    port: SERVICE_PORT ? Number(SERVICE_PORT) : DEFAULT_PORT,
    data: SERVICE_DATA ?? join(cacheFolder(), 'data'),
    log: line => console.log(line),
    record: false,
  })
  const { origin, certificate, control } = service
  // What was still being recorded is saved when its connection closes.
  const end = async () => {
    await service.close()
    setTimeout(() => process.exit(), 1000).unref()
  }
  control.records.addSamples(`seed${seeds[0]?.phone}`)
  console.log(`The local service answers at ${origin}`)
  console.log(`Any mobile number signs in by code; these also by the password ${SEED_PASSWORD}:`)
  for (const { phone, about } of seeds) console.log(`  ${phone}  ${about}`)
  process.send?.({ origin, certificate })
  process.once('disconnect', end)
  process.once('SIGTERM', end)
  // On Windows the terminal's Ctrl+C comes here too, while the application still has something to save.
  if (process.send) process.on('SIGINT', () => {})
}

main().catch(error => {
  const taken = error instanceof Error && 'code' in error && error.code === 'EADDRINUSE'
  console.error(
    taken
      ? 'The port of the local service is taken: end the other program or set SERVICE_PORT.'
      : error,
  )
  process.exit(1)
})
