import type { Application } from '../../../platform/application.ts'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { withoutExe } from '../apps/app-identity.ts'

interface OwnAppDeps {
  os: Pick<OperatingSystem, 'path'>
  application: { paths: Pick<Application['paths'], 'executable'> }
}

/** Gives the test that tells Jarn itself from other applications, by name, bundle or both. */
export function createJarnAppTest({ os, application }: OwnAppDeps) {
  // A start from the sources goes by the name of what runs it.
  const program = os.path.parse(application.paths.executable).name.toLowerCase()
  const isOwn = (text: string) => /^jarn(?: |$)/.test(text) || text === program

  return (name: string, bundle: string): boolean => {
    const id = bundle.trim().toLowerCase()
    return isOwn(name.trim().toLowerCase()) || isOwn(withoutExe(id)) || id.startsWith('com.jarn.')
  }
}
