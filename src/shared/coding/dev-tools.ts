/** Also matches everyday words such as "cursor", so the application's name must be found apart from it. */
export const DEV_TOOL_APP_RE =
  /\b(?:Xcode|Simulator|Instruments|Android Studio|Visual Studio Code|VS ?Code|Cursor|Windsurf|Zed|IntelliJ IDEA|WebStorm|AppCode|Expo)\b/i

/** How much was read of the developer tools. */
export interface DevToolsCounts {
  simulators: number
  /** The user's apps on the simulators. */
  apps: number
  /** 0 or 1. */
  buildLogs: number
  buildTools: number
  logLines: number
  servers: number
  /** The reads that have not ended or have failed. */
  missed: number
}

export interface DevToolsRequest {
  /** The ask is about code work, so it needs to name no application. */
  code?: boolean
  /** Only starts the reads, for an ask that follows. */
  warm?: boolean
}

export type DevToolsStateReply =
  | { kind: 'none' }
  /** The fact quotes logs, so it is untrusted. */
  | { kind: 'state'; fact: string; counts: DevToolsCounts }
