import { registerComputerTurnIpc } from '../backend/page-turns.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'
import type { AgentDeps } from './host/agent-deps.ts'
import { makeFirstUsesAfterStart } from './host/live/first-uses.ts'
import { createLiveLoop } from './host/live-loop.ts'
import { registerLoopIpc } from './host/loop-ipc.ts'

/** The agent loop, which plans, runs, checks and answers the user's asks. */
export function installAgent(deps: AgentDeps) {
  const { platform, lifecycle, backend } = deps
  // Above the parts' own clean-up, because stopping an ask uses them.
  lifecycle.onCleanUp('will-quit', 'agent', () => host.stopActive())
  const { host, bridge, log, controls, loopGate, debugLanes, outflow } = createLiveLoop(deps)

  lifecycle.onStart('agent', () =>
    registerLoopIpc({
      messages: platform.messages,
      bridge,
      host,
      controls,
      outflow,
      holdInput: deps.input.holdInput,
    }),
  )
  lifecycle.onStart('agent', () =>
    registerComputerTurnIpc(platform.messages, {
      client: backend.turnClient,
      frames: backend.frameStore,
    }),
  )
  lifecycle.onStart('agent', () => void makeFirstUsesAfterStart())
  lifecycle.onAccountChange('agent', (signedIn) => {
    if (!signedIn && host.stopActive()) postIslandNotice('Your task stopped, because the account changed.')
  })

  function sayDuringStep(text: string): void {
    const ask_id = loopGate.current()?.ask_id
    if (ask_id) bridge.emit({ ask_id, kind: 'say', line: { at: Date.now(), kind: 'step', text } })
  }
  return {
    sayDuringStep,
    prewarmLoop: host.prewarm,
    stopActive: host.stopActive,
    log,
    loopGate,
    debugLanes,
  }
}
