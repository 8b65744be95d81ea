import './ipc.ts'

/** A folder that the user has named as a project, or that was found by a project's name. */
export interface ProjectFolder {
  projectPath: string
  projectName: string
  packageName?: string
  frameworks?: string[]
  remoteName?: string
}

declare module './ipc.ts' {
  interface BackgroundOps {
    'jarn:backgroundProjects:list': () => ProjectFolder[]
    /** A refusal is one sentence for the user. */
    'jarn:backgroundProjects:add': (path: string) => ProjectFolder
    /** Those that a name means as a whole, the likeliest first. */
    'jarn:backgroundProjects:find': (query: string) => ProjectFolder[]
  }
}
