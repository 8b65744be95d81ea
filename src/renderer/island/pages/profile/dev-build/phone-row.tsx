/*
 * Shows the switch that lets phones pair with this computer and, while it is on, the pairing code,
 * the state of the link and the approved phones. One status object drives all of it: it is fetched
 * at first, read again on a timer, and replaced by the answer to each change. The parts below the
 * switch keep no copy of it, so a new code or a removed phone shows as soon as the answer is set.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { PhoneCompanionStatus } from '../../../../../shared/ipc/phone.ts'
import { BareButton, Button } from '../../../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../../../ui/kit/controls/rest-of-press.ts'
import { useCopy } from '../../../controls/copy.ts'
import { SwitchRow } from '../../rows/switch-row.tsx'
import { useFetched } from '../../rows/use-fetched.ts'
import styles from './phone-row.module.css'
import { codeMinutesLeft, formatPairingCode, phoneStatusLine } from './phone-status.ts'

/**
 * React calls a ref function with null when the element goes away, hence the `?.`. It stands
 * outside the component to stay the same function: one made in each render would run, and scroll,
 * after every poll that renders the row again.
 */
const scrollIntoView = (el: HTMLElement | null) => el?.scrollIntoView({ block: 'nearest' })

const PHONE_ROW_TITLE = 'Pair your phone'
const POLL_MS = 2000
const COPIED_MS = 1500

interface PairingCodeProps {
  status: PhoneCompanionStatus
  onNewCode(): void
}

/**
 * The button shows the code in groups but copies it without the spaces. The minutes are worked out
 * during rendering, so they are as fresh as the last render.
 */
function PairingCode({ status: { code, codeExpiresAt }, onNewCode }: PairingCodeProps) {
  const { copied, copy } = useCopy(COPIED_MS)
  const shown = formatPairingCode(code)
  return (
    <>
      <p>In the Jarn app on your phone, signed in to this same account, enter:</p>
      <div className={styles.code}>
        <BareButton
          title="Copy code"
          aria-label={`Pairing code ${shown}. Click to copy.`}
          onClick={() => copy(code)}
        >
          {shown}
        </BareButton>
        <Button small title="Make a new code. Phones already paired stay paired." onClick={onNewCode}>
          New code
        </Button>
        <span role="status">{copied && 'Copied'}</span>
      </div>
      <p>
        Works once, for {codeMinutesLeft(codeExpiresAt, Date.now())} more min. You will be asked here before a
        new phone can use Jarn.
      </p>
    </>
  )
}

/** Pairs phones with this computer and lists them. */
export function PhoneRow() {
  const api = window.jarnPhone
  const { value: status, set, reload } = useFetched<PhoneCompanionStatus | null>(api.get, null)
  const isOn = status?.enabled === true
  // Only a press on the switch here scrolls the block into view. A page that opens with pairing
  // already on stays where it is.
  const [wasPressed, setWasPressed] = useState(false)

  // The code, its minutes and the link change without an event.
  const readAgain = useEffectEvent(reload)
  useEffect(() => {
    // A hidden page skips the read but keeps the timer, so it catches up within two seconds of
    // being shown.
    const timer = setInterval(() => !document.hidden && readAgain(), POLL_MS)
    return () => clearInterval(timer)
  }, [])

  /** After a failure the row keeps what it shows. */
  const show = (change: Promise<PhoneCompanionStatus>) => void change.then(set, () => {})

  return (
    <SwitchRow
      icon="smartphone"
      tint="blue"
      title={PHONE_ROW_TITLE}
      about={
        isOn
          ? undefined
          : 'Send Jarn tasks, watch your screen and talk to Jarn from the Jarn app on your phone.'
      }
      checked={isOn}
      onChange={(on) => {
        // Set before the answer can mount the block, so that its ref is already the scrolling one.
        setWasPressed(true)
        show(api.setEnabled(on))
      }}
    >
      {isOn && (
        <div ref={wasPressed ? scrollIntoView : undefined} className={styles.phone}>
          {status.code && <PairingCode status={status} onNewCode={() => show(api.newCode())} />}
          <p className={styles.status} data-connected={status.connected !== null}>
            {phoneStatusLine(status)}
          </p>
          {status.phones
            .filter(({ approved }) => approved)
            .map(({ id, name }) => (
              <div key={id} className={styles.paired}>
                <span>{name}</span>
                <Button
                  small
                  title={`Remove ${name}. It will need a new code to pair again.`}
                  aria-label={`Remove ${name}`}
                  // The second click of a double click finds the next phone in this place.
                  onClick={(event) => isFurtherClick(event) || show(api.remove(id))}
                >
                  Remove
                </Button>
              </div>
            ))}
        </div>
      )}
    </SwitchRow>
  )
}
