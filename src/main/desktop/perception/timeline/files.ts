/*
 * Stores the timeline on disk: plain settings, a sealed ring of entries and marks, and one sealed
 * file for each thumbnail. Failures of reading and writing go through attempt, which turns them
 * into notes or undefined. The sizes of the thumbnails are held in memory and decide which ones
 * exist, so those of an earlier run are known only after readRing. A ring that was left unread
 * blocks further ring writes until removeAll.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, truncateSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Secrets } from '../../../../platform/secrets.ts'
import type {
  ScreenTimelineEntry,
  TimelineMark,
  TimelineSettings,
} from '../../../../shared/desktop/screen-timeline.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { removeQuietly, writeFileAtomicSync } from '../../../storage/atomic-files.ts'
import { reviveEntry } from './ring.ts'

export interface Ring {
  entries: ScreenTimelineEntry[]
  marks: TimelineMark[]
}

/** Accepts a list, or a text with one app on each line or between commas. */
export function parseDenylist(raw: unknown): string[] {
  const names: unknown[] = Array.isArray(raw) ? raw : typeof raw === 'string' ? raw.split(/[,\n]/) : []
  // Trimmed and in lower case, without blanks or repeats: " Notes, notes," gives only "notes".
  return [...new Set(names.flatMap((name) => (typeof name === 'string' && name.trim().toLowerCase()) || []))]
}

function isMark(raw: unknown): raw is TimelineMark {
  const { kind, taskId, at } = asObject(raw) ?? {}
  // Number.isFinite does not convert, so a time saved as text is refused, as are null and NaN.
  return (kind === 'start' || kind === 'end') && typeof taskId === 'string' && Number.isFinite(at)
}

function write(path: string, data: string | Uint8Array): void {
  // The mode lets only the owner into the folders, but it applies just to those created here; an
  // existing folder keeps its own.
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  writeFileAtomicSync(path, data)
}

/** The timeline's folder. Everything but the settings is encrypted, or not written at all. Nothing here throws. */
export function createTimelineFiles(folder: string, secrets: Secrets, note: (text: string) => void) {
  const settingsPath = join(folder, 'settings.json')
  const ringPath = join(folder, 'timeline.bin')
  const thumbsFolder = join(folder, 'thumbs')
  const thumbPath = (id: string) => join(thumbsFolder, `${id}.bin`)
  // Sealed sizes by entry id. An id is added only when its file has been found or written.
  const thumbSizes = new Map<string, number>()
  /** The saved ring could not be decrypted for want of the system's key, so it must not be overwritten. */
  let leftUnread = false

  // An empty failure text keeps the error silent, for cases where a missing file or key is an
  // ordinary outcome.
  function attempt<Result>(failure: string, work: () => Result): Result | undefined {
    try {
      return work()
    } catch (error) {
      if (failure) note(`${failure}: ${messageOf(error)}`)
      return undefined
    }
  }

  // An error while asking counts as no encryption.
  const canEncrypt = () => !leftUnread && attempt('', () => secrets.available()) === true

  // Brings entries and files into agreement: an entry whose file is missing or empty loses its
  // thumb, and a file without an entry is deleted. The entries must come first, since the second
  // loop deletes whatever the first has not listed in thumbSizes.
  function reconcileThumbs(entries: ScreenTimelineEntry[]): void {
    for (const entry of entries) {
      const size = entry.thumb && attempt('', () => statSync(thumbPath(entry.id)).size)
      if (size) thumbSizes.set(entry.id, size)
      else delete entry.thumb
    }
    for (const name of attempt('', () => readdirSync(thumbsFolder)) ?? [])
      if (!thumbSizes.has(name.replace(/\.bin$/, ''))) removeQuietly(join(thumbsFolder, name))
  }

  return {
    canEncrypt,
    thumbBytes: () => [...thumbSizes.values()].reduce((sum, size) => sum + size, 0),

    readSettings(): TimelineSettings {
      // A missing or broken file means off with an empty denylist. Only a stored true switches the
      // timeline on.
      const stored = asObject(parseJson(attempt('', () => readFileSync(settingsPath, 'utf8')) ?? ''))
      return { enabled: stored?.enabled === true, denylist: parseDenylist(stored?.denylist) }
    },

    writeSettings(settings: TimelineSettings): void {
      attempt('settings not saved', () => write(settingsPath, JSON.stringify(settings)))
    },

    readRing(): Ring {
      const exists = existsSync(ringPath)
      if (exists && !canEncrypt()) {
        // Thumbnails stay untouched too, because this returns before reconcileThumbs could take
        // them for orphans.
        leftUnread = true
        note('encryption unavailable: the saved timeline is left unread')
        return { entries: [], marks: [] }
      }
      const stored = asObject(parseJson(attempt('', () => secrets.unseal(readFileSync(ringPath))) ?? ''))
      if (exists && !stored) {
        note('saved timeline unreadable; starting empty')
        removeQuietly(ringPath)
      }
      const listed = (key: string): unknown[] => (Array.isArray(stored?.[key]) ? stored[key] : [])
      // Entries that reviveEntry refuses are dropped one by one, so a damaged one does not cost
      // the rest. The others are put in order from the oldest.
      const entries = listed('entries')
        .flatMap((raw) => reviveEntry(raw) ?? [])
        .sort((a, b) => a.at - b.at)
      reconcileThumbs(entries)
      return { entries, marks: listed('marks').filter(isMark) }
    },

    /** Returns whether the ring was stored. */
    writeRing(ring: Ring): boolean {
      if (!canEncrypt()) {
        note('encryption unavailable: the timeline stays in memory for this run and is never written')
        return false
      }
      // A failed write gives undefined, which the comparison below turns into false.
      const saved = attempt('timeline not saved', () => {
        write(ringPath, secrets.seal(JSON.stringify({ v: 1, ...ring })))
        return true
      })
      return saved === true
    },

    /** Returns whether the thumbnail was stored. */
    writeThumb(id: string, jpeg: Buffer): boolean {
      attempt('record failed', () => {
        const sealed = secrets.seal(jpeg.toString('base64'))
        write(thumbPath(id), sealed)
        // Comes after the write, so a failure leaves no new id without a file.
        thumbSizes.set(id, sealed.length)
      })
      return thumbSizes.has(id)
    },

    /** The JPEG in base64. */
    readThumb: (id: string): string | undefined =>
      thumbSizes.has(id) ? attempt('', () => secrets.unseal(readFileSync(thumbPath(id)))) : undefined,

    removeThumb(id: string): void {
      // Touches the disk only for a known id, so removing one twice does nothing.
      if (thumbSizes.delete(id)) removeQuietly(thumbPath(id))
    },

    /** Keeps the settings. */
    removeAll(): void {
      // The unread ring is being discarded, so there is nothing left to protect and later writes
      // are allowed again.
      leftUnread = false
      thumbSizes.clear()
      removeQuietly(ringPath)
      // The next run must not find the states in a file that could not be deleted.
      if (existsSync(ringPath)) attempt('timeline not deleted', () => truncateSync(ringPath))
      // With force, a folder that was never created is no error.
      attempt('thumbnails not deleted', () => rmSync(thumbsFolder, { recursive: true, force: true }))
    },
  }
}
