export { useDocUploadStore } from './translation/doc-upload-store'
export { useLoginGate } from './upload/login-gate'
export { type PickedFile, toPickedFile } from './upload/picked-file'
