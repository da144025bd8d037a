/** How a page scrolls by itself where the eye should follow: at once for whoever wants no motion. */
export const gentleScroll = (): ScrollBehavior =>
  matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : 'smooth'
