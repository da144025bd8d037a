import type { GlyphName } from '@/assets/iconfont/glyph-name'
import { buildEnv } from '@/common/build-env'

export interface SideMenuEntry {
  /** Key of the label in the catalogs. */
  label: string
  /** A route of ours; the entry navigates. */
  path?: string
  /** A link to another service; the entry opens it. */
  link?: string
  icon?: GlyphName
  children?: SideMenuEntry[]
  /** The earphones' battery may show beside the label. */
  headsetStatus?: boolean
  /** A line below the entry. */
  divider?: boolean
  hot?: boolean
  beat?: boolean
}

export const TAZU = '/ta-zu'

const personalOnly = (isEnterprise: boolean, ...entries: SideMenuEntry[]) =>
  isEnterprise ? [] : entries

export const menuItems = (isEnterprise: boolean): SideMenuEntry[] => [
  {
    label: 'navHeader.transFeatures',
    icon: 'fanyi',
    children: [
      { label: 'navHeader.textTranslate', path: '/text-translate', icon: 'wenbenfanyi' },
      { label: 'navHeader.docTranslate', path: '/doc-translate', icon: 'wendangfanyi' },
      ...personalOnly(
        isEnterprise,
        {
          label: 'navHeader.quicksSimultaneousTranslate',
          path: '/simultaneous-interpretation',
          icon: 'a-CinemaModeguanyingmoshi',
        },
        {
          label: 'navHeader.aiSimultaneousInterpretation',
          path: '/ai-simultaneous-interpretation',
          icon: 'a-SimultaneousTranslationvantra',
          headsetStatus: true,
        },
      ),
      {
        label: 'navHeader.humanTranslate',
        link: buildEnv.OUTTER_LINK_MANUAL,
        icon: 'rengongfanyi',
        divider: isEnterprise,
      },
    ],
  },
  { label: 'navHeader.fromatConvert', path: '/format-convert', icon: 'wenbenfanyi1' },
  ...personalOnly(isEnterprise, { label: 'navHeader.tazu', path: TAZU, icon: 'fanyi', hot: true }),
  {
    label: 'navHeader.terminologyDatabase',
    path: '/terminology-database',
    icon: 'zidingyiciku',
  },
  ...personalOnly(isEnterprise, {
    label: 'navHeader.smartHardware',
    path: '/smart-hardware',
    icon: 'xianxing6',
  }),
]

/** Stands apart, below the menu. */
export const recordLibrary: SideMenuEntry = {
  label: 'navHeader.dataCenter',
  path: '/data-center',
  icon: 'jilu',
}
