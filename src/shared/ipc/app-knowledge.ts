import type { AtlasCommand, AtlasCommandSurface, AtlasControl, AtlasInput } from '../atlas/document.ts'

export interface KnowledgeRequest {
  ask: string
  /** Empty when it is unknown. */
  frontApp: string
  frontUrl: string
  /** "howto" for teaching and for background work, "computer" for acting on the screen. */
  purpose: 'computer' | 'howto'
  /** The ask is already being carried out in the application in front. */
  actsInFront?: boolean
}

export interface SourceLink {
  label: string
  /** An https address. */
  url: string
}

/** What Jarn knows that helps with an ask. */
export interface KnowledgeAnswer {
  /** The text for a model; empty when nothing is known. */
  block: string
  sources: SourceLink[]
  /** The documentation topics that the block shows. */
  topicIds: string[]
  /** The tools that the block is about, the main one first. */
  tools: string[]
}

export const EMPTY_KNOWLEDGE: KnowledgeAnswer = { block: '', sources: [], topicIds: [], tools: [] }

export interface CommandSearchRequest {
  app: string
  /** The address of the page in front, when the application is a browser. */
  url?: string
  query: string
  limit?: number
}

/** How commands are typed: as a call such as "zoom(2)", as a name with arguments, or as a name alone. */
export type CommandEntryStyle = 'expression' | 'name-args' | 'name'

export interface CommandSearchResult {
  surface: AtlasCommandSurface | null
  commands: AtlasCommand[]
  /** Whether any command of the application is known. */
  known: boolean
  /** Only for an application with a command line. */
  entry?: CommandEntryStyle
  controls?: AtlasControl[]
  inputs?: AtlasInput[]
}

export const EMPTY_COMMAND_SEARCH: CommandSearchResult = { surface: null, commands: [], known: false }

declare module './ipc.ts' {
  interface SettingsOps {
    /** Whether the user shares what Jarn learns about applications. */
    'jarn:atlasSharing:get': () => boolean
    /** Returns what is stored. */
    'jarn:atlasSharing:set': (on: boolean) => boolean
  }
  interface PlainChannels {
    'jarn:atlas:forAsk'(request: KnowledgeRequest): KnowledgeAnswer
  }
}
