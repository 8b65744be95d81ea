import type { ComponentProps } from 'react'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import { IconButton } from '../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../ui/kit/controls/rest-of-press.ts'

/** Sends the open turn. */
export function StopTalkingButton(props: Pick<ComponentProps<'button'>, 'children' | 'className'>) {
  async function stop(): Promise<void> {
    const { holding } = await window.jarnIsland.pttPillToggle('act')
    // A knock's turn has no hold in the main process, so the first toggle only took the turn over.
    if (holding) await window.jarnIsland.pttPillToggle('act')
  }
  return (
    <IconButton
      small
      label="Stop talking"
      {...props}
      // The second press of a double click would open another turn.
      onClick={(event) => !isFurtherClick(event) && withoutWaiting(stop)}
    />
  )
}
