/*
 * Tells from an app's name or its bundle whether it is a system process; a match of either is
 * enough.
 */
import { WIN_SHELL_EXES } from '../apps/app-classes.ts'

/** System processes that come to the front briefly and that nobody works in. */
const SYSTEM_AGENT_NAMES: ReadonlySet<string> = new Set([
  'control center',
  'control centre',
  'coreservicesuiagent',
  'dock',
  'loginwindow',
  'notification center',
  'notification centre',
  'screensaverengine',
  'securityagent',
  'spotlight',
  'systemuiserver',
  'universalaccessauthwarn',
  'usernotificationcenter',
  'windowmanager',
  'window server',
])

/**
 * Entries must be in lower case, because the lookup lowercases the id. It compares the whole
 * string, so "lockapp.exe" matches but a path ending in it doesn't.
 */
const SYSTEM_AGENT_BUNDLES: ReadonlySet<string> = new Set([
  'com.apple.controlcenter',
  'com.apple.dock',
  'com.apple.loginwindow',
  'com.apple.notificationcenterui',
  'com.apple.screensaver.engine',
  'com.apple.spotlight',
  'com.apple.systemuiserver',
  'com.apple.universalaccessauthwarn',
  'com.apple.usernotificationcenter',
  'com.apple.windowmanager',
  'lockapp.exe',
  'logonui.exe',
  ...WIN_SHELL_EXES,
])

export function isSystemAgentApp(name: string, bundle: string): boolean {
  // The prefix and suffix test below also catches agents that aren't listed:
  // "com.apple.SecurityAgent" becomes "com.apple.securityagent" and matches, while
  // "com.example.agent" doesn't.
  const id = bundle.trim().toLowerCase()
  return (
    SYSTEM_AGENT_NAMES.has(name.trim().toLowerCase()) ||
    SYSTEM_AGENT_BUNDLES.has(id) ||
    (id.startsWith('com.apple.') && id.endsWith('agent'))
  )
}
