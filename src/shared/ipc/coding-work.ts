import type { DevToolsRequest, DevToolsStateReply } from '../coding/dev-tools.ts'
import type { EnhancePromptRequest, EnhancePromptResult } from '../coding/enhance-prompt.ts'
import type { LiveDevServer, LiveSimulator, ProjectChangeCounts, RunningTool } from '../coding/live-work.ts'
import type { OfficialDocEntry } from '../coding/official-docs.ts'
import type { TerminalWatchRecord } from '../coding/terminal-watch.ts'
import './ipc.ts'

declare module './ipc.ts' {
  interface BackgroundOps {
    /** The dev servers that answer now. */
    'jarn:devServers:list': () => LiveDevServer[]
    /** Opens a listed dev server in the default browser. Returns false for any other address. */
    'jarn:devServers:open': (url: string) => boolean
    /** The icon of a listed dev server's site, as a data URL. */
    'jarn:liveSiteIcon': (url: string) => string | null
    /** The simulated devices that are booted now. */
    'jarn:liveSimulators:list': () => LiveSimulator[]
    /** Brings a device to the front in Simulator. The error is a sentence for the user. */
    'jarn:liveSimulators:open': (id: string) => { ok: boolean; error?: string }
    /** What the developer tools of this Mac do now, for an ask that concerns them. */
    'jarn:devTools:state': (ask: string, request?: DevToolsRequest) => DevToolsStateReply
    /** Turns a rough idea into a precise prompt for a coding tool. */
    'jarn:enhance': (request: EnhancePromptRequest) => EnhancePromptResult
    /** The official setup steps of an app builder. Null for an unknown one. */
    'jarn:officialDocs:get': (builderId: string) => OfficialDocEntry | null
    /** The uncommitted changes in the project of a coding-agent session. */
    'jarn:projectChanges:get': (sessionId: string) => ProjectChangeCounts
    /**
     * Has the next prompt for a coding-agent session written, and shown in place of the island's panel. `ok` is false
     * when the user is signed out.
     */
    'jarn:suggestPrompt': (ask: string, sessionId: string) => { ok: boolean }
    /** The commands that Jarn started in the user's terminals. */
    'jarn:terminalWatch:list': () => TerminalWatchRecord[]
    /** The page has said the result of a command, or keeps it for later. */
    'jarn:terminalWatch:ack': (id: string) => boolean
  }
  interface BackgroundEvents {
    /** The whole list, after every change. */
    'jarn:terminalWatch:update': (records: TerminalWatchRecord[]) => void
    /** The whole list, after every change. */
    'jarn:devServers': (servers: LiveDevServer[]) => void
    /** A dev server answers that work of Jarn's has started. */
    'jarn:devServerReady': (server: { url: string; port: number }) => void
    /** The whole list, after every change. */
    'running-tools:update': (tools: RunningTool[]) => void
  }
}
