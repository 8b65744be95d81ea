import { useCallback, useEffect, useState } from 'react'
import { SETUP_STEPS, type SetupStep } from '../../../../shared/setup/card-steps.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'

/** Returns the step at which the card goes on after a restart. */
export function resumeSetupStep(saved: string, signedIn: boolean, hasName: boolean): SetupStep {
  const step = SETUP_STEPS.find((each) => each === saved) ?? 'signin'
  if (!signedIn || step === 'signin') return 'signin'
  return hasName ? step : 'name'
}

/** The card's current step, which is saved. Undefined until it is known where the user stopped. */
export function useSetupStep(): [step: SetupStep | undefined, go: (step: SetupStep) => void] {
  const [step, setStep] = useState<SetupStep>()

  useEffect(() => {
    const { jarn, jarnStage } = window
    let isGone = false
    const orNull = <T>(read: Promise<T>) => read.catch(() => null)
    void Promise.all([
      orNull(jarnStage.savedSetupStep()),
      orNull(jarn.getSession()),
      orNull(jarn.userName()),
    ]).then(([saved, session, name]) => {
      const resumed = resumeSetupStep(saved ?? '', session !== null, name !== null)
      if (!isGone) setStep((current) => current ?? resumed)
    })
    return () => {
      isGone = true
    }
  }, [])

  const go = useCallback((next: SetupStep) => {
    setStep(next)
    withoutWaiting(() => window.jarnStage.saveSetupStep(next))
  }, [])
  return [step, go]
}
