/** "template": a filled workbook; "ai": a document in which the service finds the terms. */
export type UploadMode = 'template' | 'ai'
