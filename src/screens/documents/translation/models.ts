export type TransModel = 'normal' | 'ai' | 'aijr' | 'aifl' | 'aiyl'

interface Model {
  value: TransModel
  /** Ends of the keys in the catalogue. */
  title: string
  detail?: string
  /** What the service is asked for. */
  modelType: string
  domain?: string
}

export const models: readonly Model[] = [
  { value: 'normal', title: 'fastModel', detail: 'fastModelTip', modelType: 'volcengine' },
  { value: 'ai', title: 'aiModel', detail: 'aiModelTip', modelType: 'morv_aicloud' },
  { value: 'aijr', title: 'aiModelFinance', modelType: 'morv_aicloud', domain: 'finance' },
  { value: 'aifl', title: 'aiModelLaw', modelType: 'morv_aicloud', domain: 'law' },
  { value: 'aiyl', title: 'aiModelMedical', modelType: 'morv_aicloud', domain: 'medicine' },
]
