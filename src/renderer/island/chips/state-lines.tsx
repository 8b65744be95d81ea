/*
 * Draws the row that stands in for a voice connection or an action that failed: a status line
 * while something is under way, an alert with an optional button once it has gone wrong. Both
 * exported components choose between the same two private lines, and none of them keeps state, so
 * the caller's props alone decide what shows. Props they do not use go on to the outer div.
 */
import type { ComponentProps, ReactNode } from 'react'
import glyphs from '../../shared/icons/glyphs.module.css'
import { SpinnerGlyph } from '../../shared/icons/glyphs.tsx'
import { CircleAlertIcon, CloudOffIcon, RefreshCwIcon } from '../../shared/icons/line-icons.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import { Shimmer } from '../controls/shimmer.tsx'
import text from '../controls/text.module.css'
import styles from './chips.module.css'

/**
 * The div's own `title` is left out because the alert takes that name for its heading and builds
 * the tooltip from it.
 */
type LineProps = Omit<ComponentProps<'div'>, 'title'>

function BusyLine({ icon, label, ...line }: LineProps & { icon: ReactNode; label: string }) {
  return (
    <div role="status" className={styles.busyLine} {...line}>
      {icon}
      <Shimmer text={label} />
    </div>
  )
}

interface AlertLineProps extends LineProps {
  icon: ReactNode
  title: string
  detail?: string | null
}

function AlertLine({ icon, title, detail, children, ...line }: AlertLineProps) {
  // One closing full stop is cut before the parts are joined: "Voice chat dropped." with the
  // detail "Timed out" becomes "Voice chat dropped. Timed out". A null or empty detail leaves the
  // title as it is.
  const tooltip = detail ? `${title.replace(/\.$/, '')}. ${detail}` : title
  return (
    <div role="alert" className={styles.alertLine} title={tooltip} {...line}>
      {icon}
      <div>
        <strong>{title}</strong>
        {detail && <p className={text.note}>{detail}</p>}
      </div>
      {children}
    </div>
  )
}

interface ConnectionStateProps extends LineProps {
  /** "connecting", "live" or "dropped"; any other phase is a reconnect. */
  phase: string
  detail?: string | null
  onRetry?(): void
}

export function ConnectionState({ phase, detail, onRetry, ...line }: ConnectionStateProps) {
  if (phase === 'live') return null
  if (phase !== 'dropped') {
    const label = phase === 'connecting' ? 'Calling Jarn…' : 'Reconnecting'
    return <BusyLine icon={<SpinnerGlyph />} label={label} data-phase={phase} {...line} />
  }
  return (
    <AlertLine
      icon={<CloudOffIcon />}
      title="Voice chat dropped."
      detail={detail}
      data-phase={phase}
      {...line}
    >
      {onRetry && (
        <Button small onClick={onRetry}>
          Reconnect
        </Button>
      )}
    </AlertLine>
  )
}

interface ErrorStateProps extends LineProps {
  title: string
  detail?: string
  retrying?: boolean
  retryLabel?: string
  retryingLabel?: string
  onRetry?(): void
}

export function ErrorState(props: ErrorStateProps) {
  const {
    title,
    detail,
    retrying,
    retryLabel = 'Retry',
    retryingLabel = 'Retrying',
    onRetry,
    ...line
  } = props
  // Goes before the alert, so during a retry neither the title nor the button is drawn, and the
  // button cannot be pressed a second time.
  if (retrying)
    return <BusyLine icon={<RefreshCwIcon className={glyphs.spin} />} label={retryingLabel} {...line} />
  return (
    <AlertLine icon={<CircleAlertIcon />} title={title} detail={detail} {...line}>
      {onRetry && (
        <Button small onClick={onRetry}>
          <RefreshCwIcon width={11} height={11} />
          {retryLabel}
        </Button>
      )}
    </AlertLine>
  )
}
