import type { ActiveWorkContext } from './work-context.ts'

/** The folders that the user works in: those of coding agents, then those of terminals. */
export const openFoldersOf = ({ sessions, terminals }: ActiveWorkContext): string[] => [
  ...sessions.map(({ projectPath }) => projectPath),
  ...terminals.map(({ cwd }) => cwd),
]
