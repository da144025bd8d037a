export * from './collector'
export * from './conversions'
