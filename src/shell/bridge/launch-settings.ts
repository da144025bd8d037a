/** What a development run chooses at its start, handed by the shell to each window's bridge script. */
export interface LaunchSettings {
  /** The system that the application pretends to run on. */
  system?: string
  /** Host and port of the local service. */
  service?: string
}

const SYSTEM = '--app-system='
const SERVICE = '--app-service='

export function launchArguments({ system, service }: LaunchSettings) {
  return [system && SYSTEM + system, service && SERVICE + service].filter(
    text => !!text,
  ) as string[]
}

export function launchSettings(args: string[]): LaunchSettings {
  const read = (prefix: string) => args.find(text => text.startsWith(prefix))?.slice(prefix.length)
  return { system: read(SYSTEM), service: read(SERVICE) }
}
