import type { TerminologyBase } from '../foundation/api/termbases'
import { getLang } from '../foundation/locales'

type Base = Pick<TerminologyBase, 'name' | 'transDeviceSpecial' | 'operationManaged' | 'available'>

/** Kept by the service's own people: it can be viewed and exported only. */
export const isManaged = ({ operationManaged }: Base) => operationManaged === true

export const isFrozen = ({ available }: Base) => available === false

/** The service gives a frozen termbase up, but none that it provides itself. */
export const isDeletable = (base: Base) => !base.transDeviceSpecial && !isManaged(base)

/** Whether it can be ticked, to be deleted with others. */
export const isSelectable = (base: Base) => isDeletable(base) && !isFrozen(base)

/** The service names the termbase of translator devices in Chinese only. */
export const displayName = ({ name, transDeviceSpecial }: Base) =>
  transDeviceSpecial && getLang() === 'en-us' ? 'Industry-Customized Terminology Base' : name
