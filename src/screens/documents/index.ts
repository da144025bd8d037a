export { useDocUploadStore } from './translation/doc-upload-store'
export { hasFiles, isOver } from './upload/drags'
export { useLoginGate } from './upload/login-gate'
export { type PickedFile, toPickedFile } from './upload/picked-file'
