/** What is known of applications and web tools: how to invoke their commands, and what their documentation says. */
export interface AtlasDocument {
  schemaVersion: number
  entries: AtlasEntry[]
  packs: AtlasKnowledgePack[]
  rejected: AtlasRejected[]
}

export const ATLAS_SCHEMA_VERSION = 1

export const ATLAS_KINDS = [
  'cli',
  'applescript',
  'appintent',
  'deeplink',
  'webroute',
  'menu',
  'shortcut',
  'learnedPath',
] as const
export type AtlasKind = (typeof ATLAS_KINDS)[number]

export const ATLAS_SURFACES = ['native', 'web', 'cli'] as const
type AtlasSurface = (typeof ATLAS_SURFACES)[number]

/** "creates" stands for something new in the application, such as a note, and "commits" for what can't be taken back. */
export const ATLAS_SIDE_EFFECTS = ['none', 'prefill', 'creates', 'commits', 'unknown'] as const
export type AtlasSideEffect = (typeof ATLAS_SIDE_EFFECTS)[number]

/** "manual" marks what a developer tried by hand. */
export const ATLAS_SOURCE_TYPES = ['docs', 'learned', 'manual'] as const
type AtlasSourceType = (typeof ATLAS_SOURCE_TYPES)[number]

/** A "fundamental" explains how the application works, where the others answer one question. */
export const ATLAS_TOPIC_KINDS = ['fundamental', 'howto', 'reference'] as const
export type AtlasTopicKind = (typeof ATLAS_TOPIC_KINDS)[number]

export const SURFACE_KINDS = ['command-line', 'palette', 'operator-search'] as const
type SurfaceKind = (typeof SURFACE_KINDS)[number]

/** An accessibility element: its role without the prefix "AX", and its text. */
export interface RoleAndLabel {
  role: string
  label: string
}

/** One way to invoke one command of an application. */
export interface AtlasEntry {
  app: {
    /** A command-line tool has an id that begins with "cli:". */
    bundleId: string
    /** "*" stands for any version. */
    version: string
    surface: AtlasSurface
    origin?: string
  }
  kind: AtlasKind
  /** Phrases for what it does. */
  goal: string[]
  invoke: AtlasInvoke
  params: AtlasParam[]
  sideEffect: AtlasSideEffect
  /** The element whose appearance shows that the action worked. */
  landedCheck: RoleAndLabel | null
  /** Only verified entries are offered. */
  verified: boolean
  source: AtlasSource
  verifiedAt?: string
  verifiedVersion?: string
}

/** The kind of the entry says which of these is used. */
export interface AtlasInvoke {
  url?: string
  keys?: string
  menuPath?: string[]
  /** A command line, a script or the name of an app intent. */
  command?: string
  steps?: AtlasStep[]
}

/** A value for the placeholder `{name}` in a link or command. */
export interface AtlasParam {
  name: string
  required: boolean
  notes?: string
}

/** A step of a path through the interface that an earlier run took. */
export interface AtlasStep extends RoleAndLabel {
  identifier?: string
  /** The titles of the containers above the element. */
  path?: string[]
  landedCheck?: RoleAndLabel | null
}

/** Further fields hold details of the source, such as the number of runs. */
export interface AtlasSource {
  type: AtlasSourceType
  url?: string
  fetchedAt?: string
  [detail: string]: string | undefined
}

/** What the documentation of one application or web tool says. It names at least one of the three ids. */
export interface AtlasKnowledgePack {
  app: { bundleId?: string; origin?: string; toolId?: string; version?: string }
  topics: AtlasTopic[]
  /** "onTheFly" marks packs that this computer read from documentation pages. */
  source: 'docs' | 'onTheFly'
  commandSurface?: AtlasCommandSurface
  commands?: AtlasCommand[]
  controls?: AtlasControl[]
  inputs?: AtlasInput[]
}

export interface AtlasTopic {
  id: string
  title: string
  summary: string
  steps: string[]
  /** Texts that the application shows where the topic applies. */
  uiLabels: string[]
  sourceUrl: string
  fetchedAt: string
  kind?: AtlasTopicKind
}

/** How an application takes typed commands. */
export interface AtlasCommandSurface {
  kind: SurfaceKind
  focus: { how: string; keys?: string }
  grammar: string[]
  /** Where the application answers. */
  readback?: string
  cancel?: string
}

export interface AtlasCommand {
  name: string
  summary: string
  sourceUrl: string
  syntax?: string
  options?: string[]
  aliases?: string[]
  menuPath?: string[]
  keys?: string
}

export interface AtlasControl {
  label: string
  where: string
  sourceUrl: string
  looks?: string
  command?: string
}

/** What a key or gesture does. */
export interface AtlasInput {
  input: string
  does: string
  sourceUrl: string
  context?: string
}

/** A link that was tried by hand and does nothing. */
export interface AtlasRejected {
  bundleId: string
  url: string
  note: string
  checkedAt: string
}
