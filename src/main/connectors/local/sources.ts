/*
 * Turns local sources on, opens their sessions and stores two choices of the user: the Obsidian
 * vault and whether messages may be read. `enable` does nothing for files and maps, settles on a
 * folder for Obsidian and asks macOS for the rest. Sessions of tools that the helper answers get
 * functions for both choices, not their values, so a change counts from the next call on.
 */
import { textOr } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import type { LocalSources } from '../contract/local-sources.ts'
import { filesSourceSession } from '../files/files-source.ts'
import type { FindFiles } from '../files/find-files.ts'
import {
  localAccessButton,
  localAccessLine,
  localAccessState,
  settingsPageOf,
} from './access/access-state.ts'
import type { FullDiskAccess } from './access/full-disk-access.ts'
import { missingAccessIn } from './access/missing-access.ts'
import { accessOffText } from './access/off-text.ts'
import { helperErrorText } from './error-text.ts'
import type { LocalHelper } from './helper.ts'
import { createRecipientSearch } from './message-recipient.ts'
import { localSourceSession } from './source-session.ts'
import { LOCAL_SOURCE_TOOLS } from './tools/tools.ts'

const FULL_DISK_ACCESS_PANE = 'x-apple.systempreferences:com.apple.preference.security?Privacy_AllFiles'
const MESSAGES_READ_KEY = 'local.messages.read'
const OBSIDIAN_VAULT_KEY = 'local.obsidian.vault'

/** What turning a source on needs, where it is more than the access named like the source. */
const SOURCE_PARTS = new Map([
  ['calendar', { parts: ['calendar', 'reminders'], prompt: 'Calendar and Reminders' }],
  ['contacts', { parts: ['contacts'], prompt: 'Contacts' }],
  ['notes', { parts: ['notes'], prompt: 'Notes' }],
  // Reading them needs no control of the app.
  ['messages', { parts: ['messages', 'full_disk_access'], prompt: 'Messages' }],
  ['mail', { parts: ['mail'], prompt: 'Mail' }],
  ['music', { parts: ['music', 'spotify'], prompt: 'Music' }],
])

interface LocalSourcesDeps {
  helper: LocalHelper
  values: Pick<KeyValueStore, 'get' | 'set' | 'delete'>
  /** Lets the user choose a folder; null when they cancel. */
  pickFolder(request: { title: string; buttonLabel: string }): Promise<string | null>
  fullDiskAccess(): Promise<FullDiskAccess>
  /** Returns whether the page of System Settings opened. */
  openSettings(address: string): Promise<boolean>
  /** Tells the user, until the request settles, that the system asks for access to `name`. */
  watchPrompt<Reply>(name: string, request: Promise<Reply>): Promise<Reply>
  findFiles: FindFiles
}

/** The system guards neither of them. */
const WITHOUT_ACCESS = ['files', 'maps']

/** The sources on this Mac. Turning one on asks macOS for access, in place of a sign-in. */
export function createLocalSources(deps: LocalSourcesDeps): LocalSources {
  const { helper, values, pickFolder, watchPrompt, findFiles } = deps
  // Only a stored `true` allows reading. A store that cannot be read counts as a no, so a failure
  // never opens the messages.
  const mayReadMessages = () => {
    try {
      return values.get(MESSAGES_READ_KEY) === true
    } catch {
      return false
    }
  }
  // Empty when no folder is stored; the session then sends no `vault_root` at all.
  const vault = () => textOr(values.get(OBSIDIAN_VAULT_KEY), '')

  // Takes the first vault that the helper lists without asking, and opens the picker only if there
  // is none. A cancelled picker throws before anything is stored, so an earlier choice stays.
  async function chooseVault(): Promise<void> {
    const reply = await helper('obsidian_vaults', {})
    const [known] = objectsOf(reply.ok && reply.vaults)
    const folder =
      textOr(known?.path, '') ||
      (await pickFolder({ title: 'Choose your Obsidian vault', buttonLabel: 'Use this vault' }))
    if (!folder) throw new Error(accessOffText('obsidian'))
    values.set(OBSIDIAN_VAULT_KEY, folder)
  }

  // Resolves once one part is granted and throws otherwise. With calendar denied and reminders
  // granted, for example, the source is on.
  async function askForAccess(service: string, opensSettings: boolean): Promise<void> {
    const { parts, prompt } = SOURCE_PARTS.get(service) ?? { parts: [service], prompt: service }
    // This must come before the request, whose answer no longer tells whether the user still had a
    // decision to make.
    const access = await helper('access', {})
    // If the state cannot be read, a prompt is assumed to be possible and the request is watched.
    const isUndecided =
      !access.ok || parts.some((part) => ['not-determined', 'unknown'].includes(String(access[part])))
    const request = helper('request', { source: service })
    const reply = await (isUndecided ? watchPrompt(prompt, request) : request)
    if (!reply.ok) throw new Error(helperErrorText(reply))
    if (parts.some((part) => reply[part] === 'granted')) return
    // Parts that are not installed have no access to turn on. With music denied and Spotify
    // missing, the error and the settings page are about music alone. If every part is missing,
    // the error names them all.
    const there = parts.filter((part) => reply[part] !== 'not_installed')
    // After a no, macOS asks no more. Only System Settings can change it.
    if (opensSettings && !isUndecided && there[0])
      void deps.openSettings(settingsPageOf(there[0])).catch(() => {})
    throw new Error((there.length > 0 ? there : parts).map(accessOffText).join(' '))
  }

  // A failed check of the disk access becomes "unknown", so the user's own choice is still
  // reported and no settings page opens for it.
  async function messagesRead() {
    const fullDiskAccess = await deps.fullDiskAccess().catch(() => 'unknown' as const)
    return { on: mayReadMessages(), fullDiskAccess }
  }

  return {
    messageRecipient: createRecipientSearch(helper, () => askForAccess('contacts', false)),
    messagesRead,
    // Looks the state up anew, so the line and the button fit the access as it is now, not as it
    // was at the failure. A text that points to no access gives undefined.
    async missingAccess(failure) {
      const source = missingAccessIn(failure)
      if (!source) return undefined
      const readChoice = async () => ({ enabled: mayReadMessages() })
      const state = await localAccessState({ helper, messagesRead: readChoice }, source)
      return {
        text: localAccessLine(source, state),
        access: { source, button: localAccessButton(source, state) },
      }
    },
    async setMessagesRead(on) {
      // Off removes the key, which reads the same as never having been allowed.
      if (on) values.set(MESSAGES_READ_KEY, true)
      else values.delete(MESSAGES_READ_KEY)
      // Read back from the store, so the reply tells what was really kept.
      const choice = await messagesRead()
      // The choice alone is not enough: macOS guards the messages too.
      if (choice.on && choice.fullDiskAccess === 'denied')
        void deps.openSettings(FULL_DISK_ACCESS_PANE).catch(() => {})
      return choice
    },
    session: (service) =>
      service === 'files'
        ? filesSourceSession(findFiles)
        : localSourceSession(service, { helper, vault, mayReadMessages }),
    // The order matters: "files" has no entry in `LOCAL_SOURCE_TOOLS` and would be rejected as
    // unknown if it did not return first.
    async enable(service, { opensSettings = false } = {}) {
      if (WITHOUT_ACCESS.includes(service)) return
      if (!LOCAL_SOURCE_TOOLS.has(service)) throw new Error(`Unknown local source: ${service}`)
      if (service === 'obsidian') await chooseVault()
      else await askForAccess(service, opensSettings)
    },
  }
}
