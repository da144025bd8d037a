import type { Feature } from '../app/features'
import { saveTerms } from './saving'

export default { save: saveTerms } satisfies Feature
