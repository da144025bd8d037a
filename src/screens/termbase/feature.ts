import type { Feature } from '../app/features'
import { saveTerms } from './editor/open-editors'

export default { save: saveTerms } satisfies Feature
