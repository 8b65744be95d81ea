import { useState } from 'react'
import { track } from '../../../shared/analytics/track.ts'
import { NudgeButton } from '../../controls/nudge-button.tsx'
import { useStage } from '../../script/stage-context.ts'

/**
 * A way on without the spoken ask. It comes early, and also before the prompt, for a user who has not got the keys to
 * work yet.
 */
export function useShowMe(isPrompted: boolean, onShow: () => void) {
  const { store } = useStage()
  const [{ scene, isEarly, after }] = useState(() => {
    const { scene, hasUsedKeys, canHoldKeys } = store.get()
    return { scene, isEarly: !hasUsedKeys, after: !canHoldKeys ? 0 : hasUsedKeys ? 9000 : 4000 }
  })
  return {
    trackContinued: (via: 'voice' | 'button') => track('setup_demo_continued', { scene, via }),
    button: (isPrompted || isEarly) && (
      <NudgeButton label="Show me" after={after} strong={isEarly} onClick={onShow} />
    ),
  }
}
