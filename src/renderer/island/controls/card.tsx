import { type ComponentProps, type MouseEvent, type ReactNode, use, useRef } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { IconButton } from '../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../ui/kit/controls/rest-of-press.ts'
import { useMeasuredSize } from '../shell/use-measured-size.ts'
import styles from './card.module.css'
import { NoticeContext, NoticeLine } from './notice.tsx'
import text from './text.module.css'

interface CardProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: string
  /** The character's slot. */
  glyph: ReactNode
  /** "sheet" lies inside the black pill, "detached" is a surface of its own. */
  variant: 'sheet' | 'detached'
  /** Stays in view below the scrolling body. */
  footer?: ReactNode
  /** How much of the footer's height the mode's fixed chrome already counts. */
  footerAllowance?: number
  onClose(): void
  /** Receives the height that the card needs beyond its mode's fixed chrome. */
  onSize(height: number): void
}

/** The next card can be up before a double click is over, with its own Yes under the pointer. */
function dropRepeatedClick(event: MouseEvent): void {
  if (isFurtherClick(event)) event.stopPropagation()
}

/** The frame of every card: a title row, a scrolling body and a footer. */
export function Card(props: CardProps) {
  const { title, glyph, variant, footer, footerAllowance = 0, onClose, onSize, children, ...rest } = props
  const body = useRef<HTMLDivElement>(null)
  const foot = useRef<HTMLDivElement>(null)
  const heights = useRef({ body: 0, foot: 0 })
  const report = (part: 'body' | 'foot') => (height: number) => {
    heights.current[part] = height
    onSize(heights.current.body + heights.current.foot - footerAllowance)
  }
  useMeasuredSize(body, report('body'))
  // Measured before the notice is painted, and below the buttons, so that none moves while it is being pressed.
  useMeasuredSize(foot, report('foot'), [use(NoticeContext)])

  return (
    <section className={classNames(styles.card, styles[variant])} aria-label={title} {...rest}>
      <header className={styles.head}>
        {glyph}
        <h1 className={text.oneLine} title={title}>
          {title}
        </h1>
        <IconButton small label="Close" onClick={onClose}>
          <XIcon />
        </IconButton>
      </header>
      <div className={styles.sheetArea}>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll the body */}
        <div ref={body} className={styles.body} tabIndex={0} data-scroller>
          <div className={styles.content}>{children}</div>
        </div>
        <div ref={foot} className={styles.foot} onClickCapture={dropRepeatedClick}>
          <div className={styles.footContent}>
            {footer}
            <NoticeLine />
          </div>
        </div>
      </div>
    </section>
  )
}
