import type { OperatingSystem } from '../../../platform/operating-system.ts'

export type Host = Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>

export interface AppDirs {
  roaming: string
  local: string
}

/** Where applications keep their data. The two differ only on Windows. */
export function appDirsFor({ name, path, homeFolder }: Host, env: NodeJS.ProcessEnv): AppDirs {
  const support = path.join(homeFolder, 'Library', 'Application Support')
  if (name !== 'win32') return { roaming: support, local: support }
  return {
    roaming: env.APPDATA || path.join(homeFolder, 'AppData', 'Roaming'),
    local: env.LOCALAPPDATA || path.join(homeFolder, 'AppData', 'Local'),
  }
}
