import { attempt } from '../../shared/util/attempt.ts'
import type { KnownFolders } from '../operating-system.ts'

const NAMES = ['desktop', 'documents', 'downloads', 'music', 'pictures', 'videos'] as const

/** Electron throws for a folder that is missing, as often after OneDrive was removed. */
export const readKnownFolders = (pathOf: (name: (typeof NAMES)[number]) => string): KnownFolders =>
  Object.fromEntries(
    NAMES.flatMap((name) => {
      const path = attempt(() => pathOf(name))
      return path ? [[name, path]] : []
    }),
  )
