const two = (value: number) => `${Math.floor(value)}`.padStart(2, '0')

/** Seconds as minutes and seconds, however many minutes there are. */
export const formatTime = (seconds: number) => `${two(seconds / 60)}:${two(seconds % 60)}`
