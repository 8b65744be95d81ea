import { DELEGATE_DRAFT_FILE, SOURCES_FOLDER } from '../contract/project-copies.ts'

/** What Jarn itself puts into a copy. It is part of no commit and no change. */
const OWN_FOLDERS = ['node_modules', SOURCES_FOLDER, DELEGATE_DRAFT_FILE]

/** Limits a git command to the working folder without Jarn's own folders in it. */
export const PROJECT_FILES: readonly string[] = [
  '--',
  '.',
  ...OWN_FOLDERS.flatMap((name) => [`:(exclude,glob)**/${name}`, `:(exclude,glob)**/${name}/**`]),
]
