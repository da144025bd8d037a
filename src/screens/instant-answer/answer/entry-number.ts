/** The place of a question in its list, such as "07" or "112". */
export const entryNumber = (index: number) => `${index + 1}`.padStart(2, '0')
