/*
 * Shows the error of a field as pills, next to a `FieldError` that carries the message itself. Two
 * signals ask for a pill: the element of the `FieldError` appearing, and an `invalid` event on the
 * control. The pills are kept in a list, so that an old one can leave while its successor arrives,
 * and each is taken out when its exit has ended. The hiding timer and the reports to the caller
 * both follow from the last pill in that list.
 */
import {
  type ComponentProps,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { FieldError } from '../../kit/forms/field.tsx'
import { on } from '../../kit/kernel/events.ts'
import { ErrorPill } from './error-pill.tsx'
import styles from './input-error.module.css'

const HIDE_AFTER_MS = 6000
/** A failed submit and the error that appears with it show one pill. */
const SAME_FAILURE_MS = 150

interface Pill {
  key: number
  content: ReactNode
  leaving: boolean
}

/**
 * Only marks the pills. Removing them here would unmount them before their exit could play.
 */
const allLeaving = (pills: Pill[]) => pills.map((pill) => ({ ...pill, leaving: true }))

interface GlassInputErrorProps extends Pick<ComponentProps<typeof FieldError>, 'match'> {
  children?: ReactNode
  /** When the pill leaves, in milliseconds. 0 keeps it until the field is corrected. */
  hideAfter?: number
  /** Called when the pill appears and when it leaves. */
  onShownChange?: (isShown: boolean) => void
  className?: string
}

/** Shows the error of the `Field` around it on a pill below the input, without moving the page. */
export function GlassInputError({
  children,
  match,
  hideAfter = HIDE_AFTER_MS,
  onShownChange,
  className,
}: GlassInputErrorProps) {
  const anchor = useRef<HTMLDivElement>(null)
  const [carrier, setCarrier] = useState<HTMLElement | null>(null)
  const [pills, setPills] = useState<Pill[]>([])
  // A ref, so that a second signal sees the change before the next render. Negative infinity lets
  // the first failure through at any time.
  const newest = useRef({ key: 0, at: Number.NEGATIVE_INFINITY })

  const replace = useEffectEvent(() => {
    // If `invalid` comes at 1000 ms and the error element appears at 1020 ms, the difference of 20
    // ms makes the second signal do nothing.
    if (performance.now() - newest.current.at <= SAME_FAILURE_MS) return
    // Comes before the check for content, so an error without content still sends the old pills
    // away.
    setPills(allLeaving)
    if (!children) return
    const key = newest.current.key + 1
    newest.current = { key, at: performance.now() }
    setPills((all) => [...all, { key, content: children, leaving: false }])
  })

  useEffect(() => {
    const field = anchor.current!.closest('[data-slot="field"]')
    const control = field?.querySelector<HTMLInputElement>('input, textarea, select')
    if (!control) return
    // Fires on each failed validation, even while the `FieldError` stays mounted and `carrier`
    // doesn't change. Without it a repeated failure would bring no new pill.
    return on(control, 'invalid', () => {
      const { validity } = control
      // Without `match` any failure counts. A string asks for that one flag, such as
      // `valueMissing`, and a boolean asks for no pill from here.
      if (match === undefined ? !validity.valid : typeof match === 'string' && validity[match]) replace()
    })
  }, [match])

  useLayoutEffect(() => {
    // `carrier` is set by the ref of the `FieldError`, and is null again once that element is
    // gone. The pills then leave.
    if (carrier) replace()
    else setPills(allLeaving)
  }, [carrier])

  const last = pills.at(-1)
  // Only the last pill can be the shown one, as `replace` marks all the others before it adds one.
  const shownKey = last && !last.leaving ? last.key : undefined
  useEffect(() => {
    // A new key restarts the timer, so each pill gets its full time. With 0 there is no timer.
    if (shownKey === undefined || !hideAfter) return
    const timer = setTimeout(() => setPills(allLeaving), hideAfter)
    return () => clearTimeout(timer)
  }, [shownKey, hideAfter])

  const isShown = shownKey !== undefined
  const wasShown = useRef(false)
  const tellShown = useEffectEvent(() => onShownChange?.(isShown))
  useLayoutEffect(() => {
    // Without this comparison the first render would report `false` though nothing was shown
    // before.
    if (isShown !== wasShown.current) tellShown()
    wasShown.current = isShown
  }, [isShown])

  return (
    <div ref={anchor} className={styles.anchor}>
      <FieldError ref={setCarrier} match={match} className={styles.carrier}>
        {children}
      </FieldError>
      <div className={styles.pills} aria-hidden="true">
        {pills.map(({ key, ...pill }) => (
          <ErrorPill
            key={key}
            {...pill}
            className={className}
            onGone={() => setPills((all) => all.filter((each) => each.key !== key))}
          />
        ))}
      </div>
    </div>
  )
}
