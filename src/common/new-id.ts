/** 32 random hexadecimal digits, as the services want their ids. */
export const newId = () => crypto.randomUUID().replaceAll('-', '')
