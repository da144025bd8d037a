import { reporter } from '../foundation/reporter'

/** "O001" is AI interpretation, "P001" the user's devices. */
export const trackAiSimulEvent = (
  mid: 'O001' | 'P001',
  id: string,
  fields?: Record<string, unknown>,
) => reporter(mid)(id, fields)
