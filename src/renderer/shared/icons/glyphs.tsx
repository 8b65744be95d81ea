/*
 * Draws the glyphs that sit on a 12 or 14 unit grid. Each hands its shapes to one wrapper, which
 * sets the view box and passes the rest to `Icon` for the shared stroke defaults.
 */
import { classNames } from '../class-names.ts'
import styles from './glyphs.module.css'
import { Icon, type IconProps } from './line-icons.tsx'

/** Glyphs too small for the 24-unit grid of the line icons. */
function SmallGlyph({ box = 12, size, ...props }: IconProps & { box?: number; size: number }) {
  // A 12-unit box shown at 10 pixels scales by 10/12, so the 1.5 stroke comes out 1.25 pixels
  // wide.
  return <Icon viewBox={`0 0 ${box} ${box}`} width={size} height={size} strokeWidth="1.5" {...props} />
}

export const XIcon = (props: IconProps) => (
  <SmallGlyph size={10} {...props}>
    <path d="m2 2 8 8m0-8-8 8" />
  </SmallGlyph>
)

export const PlusIcon = () => (
  <SmallGlyph box={14} size={12}>
    <path d="M7 1.5v11M1.5 7h11" />
  </SmallGlyph>
)

export const BackIcon = () => (
  <SmallGlyph size={10}>
    <path d="M8 1.5 3.5 6 8 10.5" />
  </SmallGlyph>
)

export const StopIcon = () => (
  <SmallGlyph size={10} stroke="none" fill="currentColor">
    <rect x="1" y="1" width="10" height="10" rx="2.5" />
  </SmallGlyph>
)

export const SpinnerGlyph = () => (
  <SmallGlyph size={11} className={classNames('notch-session-spin', styles.spin)}>
    <path d="M6 1.25A4.75 4.75 0 1 1 1.25 6" />
  </SmallGlyph>
)
