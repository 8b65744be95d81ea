/*
 * Plays a scripted scene over ChatGPTMock: the user is invited to ask, Gmail gets connected, the
 * prompt is typed, and the task and its reply appear before `next` moves on. The script is one
 * async sequence whose setters feed the mock's props, so the order of the awaits is the order on
 * screen. Some lines start before an action and are awaited after it, so that speech and action
 * overlap and the step ends when both are done.
 */
import { useState } from 'react'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { typeText, useActing } from '../shared/use-acting.tsx'
import { useInvitedAsk } from '../shared/use-invited-ask.tsx'
import { ChatGPTMock } from './chat-mock.tsx'
import { AUTOMATION_PROMPT, GPT_ASK } from './texts.ts'

const BUBBLE_CHARS = 150

/** Jarn works in another assistant: it connects the user's mail there and writes down the task. */
export function ChatGPTDemo() {
  const { notch, next } = useStage()
  const ask = useInvitedAsk('d1-ask', GPT_ASK)
  const acting = useActing()
  const [view, setView] = useState<'home' | 'connectors' | 'task'>('home')
  const [composer, setComposer] = useState('')
  const [isConnected, setIsConnected] = useState(false)
  const [hasReply, setHasReply] = useState(false)
  const [isActive, setIsActive] = useState(false)

  useScript(async (run) => {
    const { lineOver } = await ask.invite(run)
    notch('working', 'Connecting Gmail')
    setIsActive(true)
    await lineOver
    await run.sleep(300)

    // The dialog has to be open before `act`, because the `gpt-gmail-connect` anchor exists only
    // inside it.
    setView('connectors')
    await run.sleep(500)
    const connecting = run.say('d1-gmail')
    await acting.act('gpt-gmail-connect', 'Connect Gmail', run)
    await connecting
    setIsConnected(true)
    await run.sleep(900)
    acting.clear()
    // Typing needs the home view, as the mock draws an empty composer in the others.
    setView('home')

    notch('working', 'Writing the automation')
    await run.sleep(400)
    await acting.act('gpt-composer', 'Write the automation', run)
    const writing = run.say('d1-write')
    await typeText(AUTOMATION_PROMPT, 110, setComposer, run)
    await writing
    acting.clear()

    setView('task')
    setComposer('')
    await run.sleep(500)
    setHasReply(true)
    notch('clear')
    await run.say('d1-done')
    await run.sleep(1200)
    next()
  })

  return (
    <>
      <ChatGPTMock
        view={view}
        composerText={composer}
        gmailConnected={isConnected}
        userMessage={`${AUTOMATION_PROMPT.slice(0, BUBBLE_CHARS)}…`}
        showReply={hasReply}
        active={isActive}
      />
      {ask.view}
      {acting.view}
    </>
  )
}
