import { join } from 'node:path'
import { SEED_PASSWORD, seeds } from './accounts/seeds'
import { cacheFolder } from './folders'
import { DEFAULT_PORT, startService } from './server'

const { SERVICE_PORT, SERVICE_DATA } = process.env

async function main() {
  const { origin, certificate, control } = await startService({
    port: SERVICE_PORT ? Number(SERVICE_PORT) : DEFAULT_PORT,
    data: SERVICE_DATA ?? join(cacheFolder(), 'data'),
    log: line => console.log(line),
    record: false,
  })
  control.records.addSamples(`seed${seeds[0]?.phone}`)
  console.log(`The local service answers at ${origin}`)
  console.log(`Any mobile number signs in by code; these also by the password ${SEED_PASSWORD}:`)
  for (const { phone, about } of seeds) console.log(`  ${phone}  ${about}`)
  process.send?.({ origin, certificate })
  process.once('disconnect', () => process.exit())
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
