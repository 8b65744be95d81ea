import { Children, type ComponentProps, type CSSProperties, type KeyboardEvent, type ReactNode } from 'react'
import { withClass } from '../../kit/class-names.ts'
import { Button } from '../../kit/controls/button.tsx'
import { DialogClose, DialogContent } from '../../kit/popups/dialog.tsx'
import { GlassCard } from './glass-card.tsx'
import styles from './glass-dialog.module.css'

interface GlassDialogContentProps extends Omit<ComponentProps<typeof DialogContent>, 'children' | 'style'> {
  children?: ReactNode
  /** How dark the page behind gets, from 0 to 1. */
  dim?: number
  /** How much the glass is tinted, from 0 to 1. */
  tint?: number
  /** The frost, in CSS pixels. */
  blur?: number
  /** What differs from the glass of other panes. */
  optics?: ComponentProps<typeof GlassCard>['optics']
}

interface PaneProps extends ComponentProps<typeof GlassCard> {
  /** Darkens the nearest positioned ancestor, which has no backdrop of its own. */
  inlineDim: CSSProperties | undefined
}

const Pane = ({ inlineDim, ...card }: PaneProps) => (
  <>
    {inlineDim && <div className={styles.dim} style={inlineDim} data-glass-skip="" aria-hidden="true" />}
    <GlassCard {...card} />
  </>
)

/** The pane of a `Dialog`, made of glass. With `inline` it lies over the nearest positioned ancestor only. */
export function GlassDialogContent({
  dim = 0.25,
  tint,
  blur,
  optics,
  inline,
  className,
  children,
  onKeyDown,
  ...props
}: GlassDialogContentProps) {
  function keydown(event: KeyboardEvent<HTMLDivElement>) {
    // On a Mac, this is the other key for "Cancel".
    if (event.metaKey && event.key === '.') {
      event.preventDefault()
      const init = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true }
      event.currentTarget.dispatchEvent(new window.KeyboardEvent('keydown', init))
    }
    onKeyDown?.(event)
  }
  const style = { '--glass-dialog-dim': Math.min(1, dim) } as CSSProperties
  return (
    <DialogContent
      data-glass-skip=""
      {...props}
      inline={inline}
      render={<Pane inlineDim={inline ? style : undefined} tint={tint} blur={blur} optics={optics} />}
      className={withClass(styles.pane, className)}
      style={style}
      onKeyDown={keydown}
    >
      <div className={styles.content}>{children}</div>
    </DialogContent>
  )
}

/** The buttons of a dialog: two side by side, more above each other with the first at the bottom. */
export const GlassDialogFooter = ({ stack, children }: { stack?: boolean; children?: ReactNode }) => (
  <div
    className={styles.footer}
    data-stacked={(stack ?? Children.toArray(children).length > 2) ? '' : undefined}
  >
    {children}
  </div>
)

/** Closes the dialog as a `DialogClose` does. With the type "submit" it leaves that to the form. */
export function GlassDialogClose({ type, className, ...props }: ComponentProps<typeof DialogClose>) {
  const look = withClass(styles.close, className)
  if (type !== 'submit') return <DialogClose data-glass-pick="" type={type} className={look} {...props} />
  const { action: _, ...button } = props
  return <Button data-glass-pick="" type="submit" className={look} {...button} />
}
