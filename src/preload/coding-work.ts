/*
 * Builds three groups of bridge members that forward calls to the main process under the
 * `background` domain. Requests go through `invokeOp`, with their arguments passed on in order and
 * unchecked. Subscriptions go through `onDomainEvent`, and its result goes back to the caller, who
 * needs it to unsubscribe. Nothing is cached here, so a page that wants the current state as well
 * as later changes has to both ask and subscribe.
 */
import type { DevToolsRequest } from '../shared/coding/dev-tools.ts'
import type { EnhancePromptRequest } from '../shared/coding/enhance-prompt.ts'
import type { LiveDevServer, RunningTool } from '../shared/coding/live-work.ts'
import type { TerminalWatchRecord } from '../shared/coding/terminal-watch.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The dev servers and tools that run on this computer, and what coding agents have changed. */
export function codingWorkMembers({ invokeOp, onDomainEvent }: IpcClient) {
  // The client's functions are taken out of their object and called bare, so they must not depend
  // on `this`.
  const { background } = IPC_DOMAIN
  return {
    getDevServers: () => invokeOp(background, 'jarn:devServers:list'),
    openDevServer: (url: string) => invokeOp(background, 'jarn:devServers:open', url),
    getLiveSiteIcon: (url: string) => invokeOp(background, 'jarn:liveSiteIcon', url),
    getLiveSimulators: () => invokeOp(background, 'jarn:liveSimulators:list'),
    openLiveSimulator: (id: string) => invokeOp(background, 'jarn:liveSimulators:open', id),
    getProjectChanges: (sessionId: string) => invokeOp(background, 'jarn:projectChanges:get', sessionId),
    // Both arguments are strings, so the compiler can't catch a swap: the prompt goes first, then
    // the session.
    suggestPrompt: (prompt: string, sessionId: string) =>
      invokeOp(background, 'jarn:suggestPrompt', prompt, sessionId),
    onDevServers: (callback: (servers: LiveDevServer[]) => void) =>
      onDomainEvent(background, 'jarn:devServers', callback),
    onDevServerReady: (callback: (server: { url: string; port: number }) => void) =>
      onDomainEvent(background, 'jarn:devServerReady', callback),
    // This channel has no `jarn:` prefix, unlike its neighbours. The name has to match the
    // sender's exactly, or the callback stays silent.
    onRunningTools: (callback: (tools: RunningTool[]) => void) =>
      onDomainEvent(background, 'running-tools:update', callback),
  }
}

/** What the character page asks of the developer's tools. */
export function codingHelpMembers({ invokeOp }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    // An omitted `request` is still passed on, as `undefined`, so the receiving side has to accept
    // an ask alone.
    getDevToolsState: (ask: string, request?: DevToolsRequest) =>
      invokeOp(background, 'jarn:devTools:state', ask, request),
    getOfficialSteps: (builderId: string) => invokeOp(background, 'jarn:officialDocs:get', builderId),
    enhance: (request: EnhancePromptRequest) => invokeOp(background, 'jarn:enhance', request),
  }
}

/** The commands that Jarn started in the user's terminals. */
export function terminalWatchMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    getTerminalWatches: () => invokeOp(background, 'jarn:terminalWatch:list'),
    acknowledgeTerminalWatch: (id: string) => invokeOp(background, 'jarn:terminalWatch:ack', id),
    // The callback takes an array of records rather than a single one, as its parameter type
    // shows.
    onTerminalWatches: (callback: (records: TerminalWatchRecord[]) => void) =>
      onDomainEvent(background, 'jarn:terminalWatch:update', callback),
  }
}
