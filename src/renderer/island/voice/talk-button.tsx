import type { ComponentProps } from 'react'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import { MicIcon } from '../../shared/icons/line-icons.tsx'
import { IconButton } from '../../ui/kit/controls/button.tsx'

type TalkButtonProps = Pick<ComponentProps<'button'>, 'children' | 'className' | 'title'> & {
  listening: boolean
}

/** Opens a turn without the keys, or sends the open one. */
export function PillTalkButton({ listening, children = <MicIcon />, ...props }: TalkButtonProps) {
  async function toggle(): Promise<void> {
    const { holding } = await window.jarnIsland.pttPillToggle('act')
    // A knock's turn has no hold in the main process, so the first toggle only took the turn over.
    if (listening && holding) await window.jarnIsland.pttPillToggle('act')
  }

  return (
    <IconButton
      small
      label={listening ? 'Stop talking' : 'Click to talk'}
      {...props}
      aria-pressed={listening}
      onClick={() => withoutWaiting(toggle)}
    >
      {children}
    </IconButton>
  )
}
