import type { MemoryEvidenceResult } from '../memory/evidence.ts'
import './ipc.ts'

export interface CodingProject {
  name: string
  path: string
  /** The folders of a monorepo's packages. */
  packages?: string[]
}

export interface IconRequest {
  projectPath?: string
  /** The site of the project, or of the tool. */
  liveUrl?: string
  repoFullName?: string
  /** The name of a package, when the icon is that tool's. */
  toolName?: string
}

export interface ProjectIcon {
  /** A PNG as a data URL. */
  src: string
  source: 'site' | 'repository'
  /** The address or the relative path that it came from. */
  location: string
}

export interface SourceRequest {
  /** One to eight files: absolute, relative to the project, or beginning with "~". */
  paths: string[]
  /** The project of relative paths. */
  projectPath?: string
}

export interface SourceFile {
  path: string
  /** Each line begins with its number. */
  text: string
  bytes: number
  lineCount: number
}

export interface SourceFiles {
  files: SourceFile[]
  /** What could not be read, with one sentence each. */
  errors: { path: string; error: string }[]
}

declare module './ipc.ts' {
  interface BackgroundOps {
    /**
     * The folders in which the user works with coding agents, and those that they have named as projects. Only when the
     * user has asked for them may the read raise the system's prompt for a guarded folder.
     */
    'jarn:projects:coding': (isAsked?: boolean) => CodingProject[]
    'jarn:projects:links': (folder: string) => { service: string; url: string }[]
    /** What the files of a project show about its stack. Null when there is no such folder. */
    'jarn:projects:signals': (folder: string) => unknown
    /** Answers a question about a project's past, from its records. */
    'jarn:projects:history': (query: { ask: string }) => MemoryEvidenceResult
    'jarn:source:read': (request: SourceRequest) => SourceFiles
    /** Whether each path names a file that can be read; empty when the request is refused. */
    'jarn:source:exists': (request: SourceRequest) => boolean[]
    'jarn:projects:icon': (request: IconRequest) => ProjectIcon | null
  }
}
