/*
 * Runs the setup window: one step at a time is mounted, and the footer moves between them. Each
 * change of step, whether from a button, a sign-in or the main process, goes through `goStep`,
 * which saves it and then turns the page, with a sweep if one can play. The shortcut step holds
 * the user back until a hold is noted or the wait has run out. The last step plans the character's
 * flight and ends the setup side by side.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { withoutWaiting } from '../shared/bridge/without-waiting.ts'
import { requestPerm } from '../shared/permissions/permissions.ts'
import { usePermissionSteps } from '../shared/permissions/use-permission-steps.ts'
import { prefersReducedMotion } from '../shared/reduced-motion.ts'
import { BareButton, Button } from '../ui/kit/controls/button.tsx'
import { type Flight, planFlight, startExit } from './exit-flight.ts'
import { initialStepFromHash, STEP_COUNT } from './initial-step.ts'
import styles from './onboarding.module.css'
import { ChooseJarnStep } from './steps/choose-jarn-step.tsx'
import { PermissionsStep } from './steps/permissions-step.tsx'
import { ReadyStep } from './steps/ready-step.tsx'
import { ShortcutStep } from './steps/shortcut-step.tsx'
import { WelcomeStep } from './steps/welcome-step.tsx'
import { sweepPage } from './sweep/sweep-page.ts'

/** How long the user waits for the keys to work before they can go on without them. */
const STALL_MS = 12_000
/** The panel's corners, as in the style sheet. */
const PANEL_RADIUS = 22

const LAST = STEP_COUNT - 1

/**
 * Counts as signed out until the session arrives, and stays so if reading it fails; later changes
 * come through the subscription. The setter is handed out so that the welcome step's result shows
 * without waiting for that event.
 */
function useSignedIn() {
  const [isSignedIn, setIsSignedIn] = useState(false)
  useEffect(() => {
    window.jarn.getSession().then(
      (session) => setIsSignedIn(session !== null),
      () => {},
    )
    return window.jarn.onAuthChanged(setIsSignedIn)
  }, [])
  return [isSignedIn, setIsSignedIn] as const
}

/** The shown step, and the function that turns to another one behind a sweep. */
function useSteps() {
  // React calls the function without an argument, so it reads `location.hash`, and only for the
  // initial state.
  const [step, setStep] = useState(initialStepFromHash)
  // The step last asked for, which runs ahead of `step` while a sweep has yet to change the page.
  // A second click on Continue at step 1 asks for 2 again and is dropped. As a ref it also lets
  // `goStep` keep one identity.
  const target = useRef(step)

  const goStep = useCallback((next: number) => {
    if (next === target.current || next < 0 || next > LAST) return
    target.current = next
    withoutWaiting(() => window.jarnOnboarding.saveStep(next))
    // `flushSync` puts the new step into the DOM before `change` returns, so the sweep does not go
    // on over the old one.
    const change = () => flushSync(() => setStep(next))
    let plays = false
    try {
      plays =
        !prefersReducedMotion() &&
        sweepPage({
          at: { x: innerWidth / 2, y: innerHeight },
          from: 'bottom',
          work: Promise.resolve(),
          change,
          wave: { cornerRadius: PANEL_RADIUS },
        })
    } catch (error) {
      // A failing sweep is only reported: `plays` is still false, so the step changes below
      // without it.
      reportError(error)
    }
    if (!plays) setStep(next)
  }, [])

  // Steps sent by the main process pass the same range and repeat checks as the buttons.
  useEffect(() => window.jarnOnboarding.onGoToStep(goStep), [goStep])
  return [step, goStep] as const
}

/** Becomes true when the keys have not worked for a while. */
function useStalled(isWaiting: boolean): boolean {
  const [isStalled, setIsStalled] = useState(false)
  useEffect(() => {
    // Leaving the step clears the timer, and coming back starts a full wait again. Once true, the
    // result stays true.
    if (!isWaiting) return
    // The third argument is passed on to the setter, which is thus called with `true`.
    const timer = setTimeout(setIsStalled, STALL_MS, true)
    return () => clearTimeout(timer)
  }, [isWaiting])
  return isStalled
}

/** Leads through the setup in five steps. */
export function Onboarding() {
  const [step, goStep] = useSteps()
  const [isSignedIn, setIsSignedIn] = useSignedIn()
  const permissionSteps = usePermissionSteps(requestPerm)
  const [hasHeld, setHasHeld] = useState(false)
  // Step 3 is the shortcut step. `hasHeld` lives here rather than in the step, so going back and
  // forth does not ask for the hold again.
  const hasToHold = step === 3 && !hasHeld
  const isStalled = useStalled(hasToHold)
  const [flight, setFlight] = useState<Flight>()
  // A ref changes at once, so a second press is stopped even before the next render.
  const isLeaving = useRef(false)
  const heroRef = useRef<HTMLDivElement>(null)
  const noteHold = useCallback(() => setHasHeld(true), [])

  async function finish(): Promise<void> {
    if (isLeaving.current || !heroRef.current) return
    isLeaving.current = true
    // Both start together: the flight is planned while `startExit` runs its first pause of 900 ms.
    // One after the other, the notch would open too late for the flight.
    await Promise.all([planFlight(heroRef.current).then(setFlight), startExit()])
  }

  function goOn(): void {
    // The button is disabled until the wait has run out, so a missing hold at this point means
    // that the user went on without it.
    if (hasToHold)
      console.warn(
        `[jarn-onboarding] shortcut step: no gesture reached this window in ${STALL_MS / 1000}s, and the user continued without it. The main process never sent "onboarding:pttTap". Either the push-to-talk monitor is not running (no "ptt-monitor started" line), or it retracts every press (hold-cancelled lines, and a heartbeat whose cancel count equals its hold count).`,
      )
    goStep(step + 1)
  }

  // The position in this list is the step's number, so its order must agree with the comparisons
  // against 2 and 3 and its length with `STEP_COUNT`. Only the element at `step` is rendered, so
  // the others are not mounted.
  const steps = [
    <WelcomeStep
      key="welcome"
      signedIn={isSignedIn}
      onSignedIn={() => {
        // Set before moving on, so that the footer already offers Continue if the user comes back.
        setIsSignedIn(true)
        goStep(1)
      }}
      onSignedOut={() => setIsSignedIn(false)}
    />,
    <ChooseJarnStep key="character" />,
    <PermissionsStep key="permissions" steps={permissionSteps} />,
    <ShortcutStep key="shortcut" hasHeld={hasHeld} onHold={noteHold} />,
    <ReadyStep key="ready" flight={flight} heroRef={heroRef} />,
  ]
  // While a permission is still open, the same button becomes a quiet "Not now"; it goes on either
  // way.
  const isOptional = step === 2 && permissionSteps.active !== undefined

  return (
    <div className={styles.panel} data-flying={flight}>
      <header className={styles.bar}>
        <BareButton
          className={styles.close}
          aria-label="Close, and set up Jarn later"
          onClick={() => window.jarnOnboarding.close()}
        >
          <svg viewBox="0 0 10 10" aria-hidden="true">
            <path d="M2 2l6 6M8 2l-6 6" />
          </svg>
        </BareButton>
      </header>
      <main className={styles.step}>{steps[step]}</main>
      <footer className={styles.footer}>
        {step > 0 && (
          <Button tone="plain" onClick={() => goStep(step - 1)}>
            Back
          </Button>
        )}
        <p className={styles.progress} aria-label={`Step ${step + 1} of ${STEP_COUNT}`} role="img">
          {steps.map(({ key }, i) => (
            <i key={key} data-now={i === step || undefined} />
          ))}
        </p>
        {step === LAST ? (
          <Button tone="ink" onClick={finish}>
            Start
          </Button>
        ) : (
          // The sign-in form has a button of its own that goes on.
          (step > 0 || isSignedIn) && (
            <Button tone={isOptional ? 'quiet' : 'ink'} disabled={hasToHold && !isStalled} onClick={goOn}>
              {isOptional ? 'Not now' : hasToHold && isStalled ? 'Go on without' : 'Continue'}
            </Button>
          )
        )}
      </footer>
    </div>
  )
}
