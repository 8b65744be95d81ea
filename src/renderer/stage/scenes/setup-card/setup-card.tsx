/*
 * Walks the user through the setup steps in the order of SETUP_STEPS, drawing one view at a time
 * in a shared frame. The step hook supplies the current step and saves each move. A view reports
 * through onDone, upon which the card goes to the following step or, after the last one, updates
 * the stage store and ends the scene.
 */
import { useEffect } from 'react'
import { SETUP_STEPS, type SetupStep } from '../../../../shared/setup/card-steps.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { canHoldKeys, readPerms } from '../../../shared/permissions/permissions.ts'
import { useStage } from '../../script/stage-context.ts'
import { CardFrame } from './card-frame.tsx'
import { Name } from './name.tsx'
import { Perms } from './perms/perms.tsx'
import { Privacy } from './privacy.tsx'
import { SignIn } from './sign-in.tsx'
import { useSetupStep } from './use-setup-step.ts'

const STEP_VIEWS = { signin: SignIn, name: Name, privacy: Privacy, perms: Perms }

/** Shows the stage as an ordinary window of the card's size while the scene lasts. */
function useWindowed(): void {
  const { store, fly, visible } = useStage()
  useEffect(() => {
    const set = (windowed: boolean) => {
      store.set({ windowed })
      withoutWaiting(() => window.jarnStage.setWindowed(windowed))
    }
    set(true)
    visible(true)
    fly(null)
    return () => set(false)
  }, [store, fly, visible])
}

/** The setup card: sign-in, name, privacy and permissions. */
export function SetupCard() {
  const { store, next } = useStage()
  const [step, go] = useSetupStep()
  useWindowed()
  // Undefined until the saved step has been read, so the frame is empty at first.
  const View = step && STEP_VIEWS[step]
  const finish = async (done: SetupStep) => {
    const following = SETUP_STEPS[SETUP_STEPS.indexOf(done) + 1]
    if (following) {
      go(following)
      return
    }
    // If this gives no permissions, the store keeps its earlier canHoldKeys.
    const perms = await readPerms()
    store.set({ hasFinishedCard: true, ...(perms && { canHoldKeys: canHoldKeys(perms) }) })
    next()
  }
  return <CardFrame>{View && <View key={step} onDone={() => void finish(step)} />}</CardFrame>
}
