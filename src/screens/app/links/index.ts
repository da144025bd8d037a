export { openOutterLink } from './outer-link'
export { openWebLink } from './web-link'
