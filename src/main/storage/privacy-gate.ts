import { join } from 'node:path'
import type { PrivacyGateSettings } from '../../shared/ipc/settings.ts'
import { asObject } from '../../shared/util/json.ts'
import { createListeners } from '../../shared/util/listeners.ts'
import { DurableFile } from './durable-file.ts'

interface PrivacyGateDeps {
  /** The user data folder. */
  folder: string
  /** Shows the user one line. */
  notice(line: string): void
}

const NOT_SAVED =
  'Your privacy settings could not be saved yet. They apply all the same, and Jarn keeps trying to save them.'
const NOT_READ =
  'Your privacy settings could not be read, so Jarn leaves your screen and your apps alone for now. You can set them again in Settings.'

let deps: PrivacyGateDeps | undefined
let file: DurableFile | undefined
let settings: PrivacyGateSettings | undefined
/** Read only once, since each read of a damaged file keeps a copy of it. */
let isUnreadable = false
const listeners = createListeners<[settings: PrivacyGateSettings]>('[jarn-desktop] the privacy gate')

/** Each listener gets its own copy. Returns an unsubscribe function. */
export function onPrivacyGateChange(listener: (settings: PrivacyGateSettings) => void): () => void {
  return listeners.add((next) => listener({ ...next }))
}

/** Called once at start-up; until then both switches are off. */
export function configurePrivacyGate(given: PrivacyGateDeps): void {
  file?.dispose()
  deps = given
  file = new DurableFile(join(given.folder, 'privacy-gate.json'), { store: 'privacy-gate' })
  settings = undefined
  isUnreadable = false
}

function settingsIn(text: string): PrivacyGateSettings {
  const { screenCapture, axControl } = asObject(JSON.parse(text)) ?? {}
  if (typeof screenCapture !== 'boolean' || typeof axControl !== 'boolean')
    throw new Error('it lacks a switch')
  return { screenCapture, axControl }
}

/** Only a gate that was never set defaults to open: an unreadable one may have been closed. */
function readStored(stored: DurableFile): PrivacyGateSettings | undefined {
  try {
    return stored.read(settingsIn) ?? (stored.isLost ? undefined : { screenCapture: true, axControl: true })
  } catch {
    return undefined
  }
}

export function readPrivacyGate(): Readonly<PrivacyGateSettings> {
  if (settings) return settings
  if (deps && file && !isUnreadable) {
    settings = readStored(file)
    if (settings) return settings
    isUnreadable = true
    console.warn('[jarn-desktop] the privacy gate could not be read: both switches are off')
    deps.notice(NOT_READ)
  }
  return { screenCapture: false, axControl: false }
}

/** Applies the patch's boolean fields and returns the resulting settings. */
export function setPrivacyGate(patch: { screenCapture?: unknown; axControl?: unknown }): PrivacyGateSettings {
  const { screenCapture, axControl } = patch
  const current = readPrivacyGate()
  if (typeof screenCapture !== 'boolean' && typeof axControl !== 'boolean') return current
  const next = {
    screenCapture: typeof screenCapture === 'boolean' ? screenCapture : current.screenCapture,
    axControl: typeof axControl === 'boolean' ? axControl : current.axControl,
  }
  const changed = next.screenCapture !== current.screenCapture || next.axControl !== current.axControl
  settings = next
  save(next, changed)
  if (changed) {
    console.log(
      `[jarn-desktop] privacy gate → screenCapture=${next.screenCapture} axControl=${next.axControl}`,
    )
    listeners.emit(next)
  }
  return next
}

function save(next: PrivacyGateSettings, changed: boolean): void {
  const known = file?.pending
  const saved = file?.write(`${JSON.stringify(next)}\n`).ok
  if (!saved && (changed || !known)) deps?.notice(NOT_SAVED)
}

export function screenCaptureAllowed(): boolean {
  return readPrivacyGate().screenCapture
}

export function axControlAllowed(): boolean {
  return readPrivacyGate().axControl
}
