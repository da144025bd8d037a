/*
 * Holds the choices offered for subtitles and turns a chosen style into CSS values. Some option
 * lists pair their values with translation keys or with matching colours, while the functions
 * further down compute a text style and a colour with alpha. Nothing here keeps state.
 */
import type { SiSubtitleConfig } from '@/shell/bridge/contract'

export const DEFAULT_SUBTITLE: Readonly<SiSubtitleConfig> = {
  bgColor: '#000000',
  fontColor: '#ffffff',
  fontFamily: 'system',
  fontSize: 20,
  bgOpacity: 20,
  displayMode: 'bilingual',
  fontStroke: true,
}

const TEXTS = 'simultaneousInterpretation.subtitleSetting'

export const DISPLAY_MODE_OPTIONS = (['bilingual', 'target', 'source'] as const).map(value => ({
  value,
  labelKey: `${TEXTS}.mode.${value}`,
}))

export const FONT_FAMILY_OPTIONS = (['system', 'misans', 'alimama', 'sourcehan'] as const).map(
  value => ({ value, labelKey: `${TEXTS}.font.${value}` }),
)

export const FONT_SIZE_OPTIONS = [16, 20, 24, 28, 32]

export const FONT_COLOR_OPTIONS = ['#000000', '#ffffff', '#0078ff', '#fd5e4d', '#00bda9']

/** Each background with the text colour that goes with it, and the toolbar's colours upon it. */
export const BG_COLOR_OPTIONS = [
  {
    value: '#000000',
    fontColor: '#ffffff',
    toolbarBg: 'rgba(0, 0, 0, 0.46)',
    toolbarColor: 'rgba(255, 255, 255, 0.86)',
    toolbarBtnBg: 'rgba(255, 255, 255, 0.12)',
    toolbarBtnBgHover: 'rgba(255, 255, 255, 0.24)',
  },
  {
    value: '#ffffff',
    fontColor: '#000000',
    toolbarBg: 'rgba(255, 255, 255, 0.46)',
    toolbarColor: 'rgba(0, 0, 0, 0.86)',
    toolbarBtnBg: 'rgba(0, 0, 0, 0.08)',
    toolbarBtnBgHover: 'rgba(0, 0, 0, 0.16)',
  },
  {
    value: '#eef4fa',
    fontColor: '#0078ff',
    toolbarBg: 'rgba(238, 244, 250, 0.46)',
    toolbarColor: 'rgba(0, 0, 0, 0.86)',
    toolbarBtnBg: 'rgba(0, 0, 0, 0.08)',
    toolbarBtnBgHover: 'rgba(0, 0, 0, 0.16)',
  },
] as const

/**
 * Compares the strings exactly, so '#FFFFFF' finds nothing although '#ffffff' does; callers must
 * expect undefined.
 */
export const findBackground = (color: string) =>
  BG_COLOR_OPTIONS.find(({ value }) => value === color)

const FONT_FAMILY_MAP: Record<SiSubtitleConfig['fontFamily'], string> = {
  system: 'system-ui, -apple-system, "PingFang SC", "Microsoft YaHei", sans-serif',
  misans: '"MiSans", sans-serif',
  alimama: '"AliMamaDongFangDaKai", serif',
  sourcehan: '"SourceHanSerifSC", serif',
}

/** How a subtitle's text is drawn, in the preview as in the floating window. */
export function subtitleTextStyle(style: SiSubtitleConfig) {
  // A size of 20 gives '20px' with lines of '30px'; rounding keeps whole pixels for odd sizes, 21
  // giving 32. A font family that is not in the map falls back to the system fonts.
  return {
    color: style.fontColor,
    fontFamily: FONT_FAMILY_MAP[style.fontFamily] ?? FONT_FAMILY_MAP.system,
    fontSize: `${style.fontSize}px`,
    lineHeight: `${Math.round(style.fontSize * 1.5)}px`,
    textShadow: style.fontStroke ? '0 0 2px #000000a6, 0 0 2px #000000a6' : 'none',
  }
}

/** The colour with that alpha; colours that are neither hexadecimal nor rgb() stay as they are. */
export function applyOpacity(color: string, opacity: number) {
  const text = color.trim()
  // '#0078ff' with 0.2 becomes 'rgba(0, 120, 255, 0.2)'. An alpha that the colour already has is
  // replaced. The opacity is a fraction, clamped to the range 0 to 1, so a percentage such as 20
  // would come out as 1.
  const channels = hexChannels(text) ?? rgbChannels(text)
  if (!channels) return text
  return `rgba(${[...channels, Math.min(Math.max(opacity, 0), 1)].join(', ')})`
}

function hexChannels(text: string) {
  const short = /^#([\da-f])([\da-f])([\da-f])$/i.exec(text)?.slice(1)
  const long = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(text)?.slice(1)
  // Doubling the short digits makes '#fff' equal to '#ffffff'; with four or eight digits neither
  // pattern matches and the result is undefined.
  const pairs = short?.map(digit => digit + digit) ?? long
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

const rgbChannels = (text: string) =>
  /rgba?\(([^)]*)\)/
    .exec(text)?.[1]
    ?.split(',')
    .slice(0, 3)
    .map(channel => channel.trim())
