import type { LiveDevServer, ProjectChangeCounts, RunningTool } from '../coding/live-work.ts'
import './ipc.ts'

declare module './ipc.ts' {
  interface BackgroundOps {
    /** The dev servers that answer now. */
    'jarn:devServers:list': () => LiveDevServer[]
    /** Opens a listed dev server in the default browser. Returns false for any other address. */
    'jarn:devServers:open': (url: string) => boolean
    /** The uncommitted changes in the project of a coding-agent session. */
    'jarn:projectChanges:get': (sessionId: string) => ProjectChangeCounts
  }
  interface BackgroundEvents {
    /** The whole list, after every change. */
    'jarn:devServers': (servers: LiveDevServer[]) => void
    /** A dev server answers that work of Jarn's has started. */
    'jarn:devServerReady': (server: { url: string; port: number }) => void
    /** The whole list, after every change. */
    'running-tools:update': (tools: RunningTool[]) => void
  }
}
