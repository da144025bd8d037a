import { TypeExcel, TypePdf, TypePpt, TypeWord } from './widgets/pictures'

export type DocumentType = 'doc' | 'docx' | 'xls' | 'xlsx' | 'ppt' | 'pptx' | 'pdf'

const mimeTypes: Record<string, DocumentType> = {
  'application/msword': 'doc',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'docx',
  'application/vnd.ms-excel': 'xls',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
  'application/vnd.ms-powerpoint': 'ppt',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': 'pptx',
  'application/pdf': 'pdf',
}

export const documentTypes = Object.values(mimeTypes)

/** For the system's file dialog. */
export const documentExtensions = documentTypes.map(type => `.${type}`).join()

interface Named {
  name: string
  type: string
}

/** By the type that the system reports, else by the name's ending: many computers know no office types. */
export function knownFileType({ name, type }: Named) {
  return mimeTypes[type] ?? documentTypes.find(known => name.toLowerCase().endsWith(`.${known}`))
}

export const getFileType = (file: Named): DocumentType => knownFileType(file) ?? 'doc'

const pictures: Partial<Record<string, string>> = {
  xls: TypeExcel,
  xlsx: TypeExcel,
  ppt: TypePpt,
  pptx: TypePpt,
  pdf: TypePdf,
}

/** The picture of a document's type; a word document for any other. */
export const getFileTypeThum = (fileType: string) => pictures[fileType] ?? TypeWord

/**
 * The name without its ending, or all of it when nothing else would be left. macOS gives an accent, and
 * each part of a Korean syllable, as a character of its own.
 */
export const baseName = (name: string) =>
  (name.slice(0, Math.max(name.lastIndexOf('.'), 0)) || name).normalize()
