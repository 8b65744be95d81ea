import { scriptOf } from './script.ts'

/** Looks for an app without starting it. */
export const APPS_SCRIPT = scriptOf(`
ObjC.import('AppKit')

const ops = {
  isInstalled: ({ bundleId }) => !$.NSWorkspace.sharedWorkspace.URLForApplicationWithBundleIdentifier(bundleId).isNil(),
}
`)
