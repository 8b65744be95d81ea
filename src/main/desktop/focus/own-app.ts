import type { Application } from '../../../platform/application.ts'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { withoutExe } from '../apps/app-identity.ts'

interface OwnAppDeps {
  os: Pick<OperatingSystem, 'path'>
  application: { paths: Pick<Application['paths'], 'executable'> }
}

/** Returns a predicate that recognises Jarn itself by name, bundle or both. */
export function createJarnAppTest({ os, application }: OwnAppDeps) {
  // A development build has the name of its runtime.
  const program = os.path.parse(application.paths.executable).name.toLowerCase()
  const isOwn = (text: string) => /^jarn(?: |$)/.test(text) || text === program

  return (name: string, bundle: string): boolean => {
    const id = bundle.trim().toLowerCase()
    return isOwn(name.trim().toLowerCase()) || isOwn(withoutExe(id)) || id.startsWith('com.jarn.')
  }
}
