import type { Secrets } from '../../../../platform/secrets.ts'
import type {
  ScreenTimelineEntry,
  TimelineMark,
  TimelineSettings,
} from '../../../../shared/desktop/screen-timeline.ts'
import { decodeBase64Image } from '../images/inspect.ts'
import { redactedJpeg } from '../images/redacted-jpeg.ts'
import { fitWidth, type Size } from '../images/size.ts'
import { isSensitiveRow } from '../privacy/sensitive-rows.ts'
import { isCredentialPage, isPrivateWindow, isSensitiveApp } from '../privacy/sensitive-screen.ts'
import { createTimelineFiles, parseDenylist, type Ring } from './files.ts'
import { stateAt } from './recall.ts'
import { addToRing, prunedRing, TIMELINE_RETENTION_MS, type TimelineObservation } from './ring.ts'

const MAX_MARKS = 100
const THUMB_WIDTH = 480
const THUMB_QUALITY = 55
const THUMB_MAX_TOTAL_BYTES = 16 * 1024 * 1024
const SAVE_DELAY_MS = 2000

interface StoreDeps {
  folder: string
  secrets: Secrets
  maxThumbBytes?: number
}

export type ScreenTimelineStore = ReturnType<typeof createScreenTimelineStore>

/** A local, encrypted memory of the screen's recent states. It is off until the user switches it on. */
export function createScreenTimelineStore({
  folder,
  secrets,
  maxThumbBytes = THUMB_MAX_TOTAL_BYTES,
}: StoreDeps) {
  const noted = new Set<string>()
  const files = createTimelineFiles(folder, secrets, note)
  let knownSettings: TimelineSettings | undefined
  let loaded: Ring | undefined
  let saveTimer: NodeJS.Timeout | undefined
  let unsaved = false
  let privateSkip: { at: number; app: string } | undefined

  /** Logs each text once. */
  function note(text: string): void {
    if (!noted.has(text)) console.log(`[jarn-timeline] ${text}`)
    noted.add(text)
  }

  function settings(): TimelineSettings {
    knownSettings ??= files.readSettings()
    return knownSettings
  }

  /** Loads the ring at first use, and drops what has expired or belongs to a denied app. */
  function ring(): Ring {
    const { enabled, denylist } = settings()
    if (!enabled) return { entries: [], marks: [] }
    const now = Date.now()
    const { entries, marks } = loaded ?? files.readRing()
    const kept = prunedRing(entries, now).filter(({ app, bundle }) => !isSensitiveApp(app, bundle, denylist))
    loaded = {
      entries: kept,
      marks: marks.filter(({ at }) => at >= now - TIMELINE_RETENTION_MS).slice(-MAX_MARKS),
    }
    if (kept.length < entries.length) {
      for (const entry of entries) if (!kept.includes(entry)) files.removeThumb(entry.id)
      saveSoon()
    }
    return loaded
  }

  function flush(): void {
    if (!unsaved) return
    const current = ring()
    clearTimeout(saveTimer)
    saveTimer = undefined
    // After a failed write, the next flush tries again.
    unsaved = settings().enabled && !files.writeRing(current)
  }

  function saveSoon(): void {
    unsaved = true
    saveTimer ??= setTimeout(flush, SAVE_DELAY_MS).unref()
  }

  function clear(): void {
    clearTimeout(saveTimer)
    saveTimer = undefined
    unsaved = false
    // Not undefined: a file that could not be deleted would be loaded again.
    loaded = { entries: [], marks: [] }
    privateSkip = undefined
    files.removeAll()
  }

  function refusalOf({ app, bundle, window, url, elements }: TimelineObservation): string | undefined {
    if (isSensitiveApp(app, bundle, settings().denylist)) return 'a sensitive or denylisted app'
    if (isPrivateWindow(window, elements, app)) {
      privateSkip = { at: Date.now(), app: app.trim().slice(0, 60) }
      return 'a private browsing window'
    }
    return isCredentialPage(url) ? 'a password manager or credential page in the browser' : undefined
  }

  async function storeThumb(
    entry: ScreenTimelineEntry,
    { screenshot, elements: rows, displayBounds }: TimelineObservation,
  ) {
    if (!screenshot) return
    if (!files.canEncrypt()) return note('encryption unavailable: thumbnails are not stored')
    const fit = (size: Size) => fitWidth(size, THUMB_WIDTH)
    const jpeg = await redactedJpeg(decodeBase64Image(screenshot), {
      fit,
      rows,
      covered: displayBounds,
      quality: THUMB_QUALITY,
    })
    if (!jpeg && rows.some(isSensitiveRow))
      note('a secure field had no frame to black out: no thumbnail kept')
    // The user may have cleared the timeline or denied the app while the picture was being encoded.
    const { entries } = ring()
    if (!jpeg || !entries.includes(entry) || !files.writeThumb(entry.id, jpeg.bytes)) return
    entry.thumb = true
    for (const oldest of entries) {
      if (files.thumbBytes() <= maxThumbBytes) break
      files.removeThumb(oldest.id)
      delete oldest.thumb
    }
    saveSoon()
  }

  function markWithEntry(matches: (mark: TimelineMark) => boolean) {
    const { entries, marks } = ring()
    const mark = marks.findLast(matches)
    return mark && { mark, entry: entries.find(({ id }) => id === mark.entryId) ?? stateAt(entries, mark.at) }
  }

  return {
    clear,
    flush,
    enabled: () => settings().enabled,
    /** Oldest first. */
    list: (): readonly ScreenTimelineEntry[] => ring().entries,
    lastPrivateSkip: () => privateSkip,
    taskStart: (taskId: string) => markWithEntry((mark) => mark.kind === 'start' && mark.taskId === taskId),
    lastTaskEnd: () => markWithEntry(({ kind }) => kind === 'end'),
    thumbnail: (id: string) =>
      ring().entries.some((entry) => entry.id === id) ? files.readThumb(id) : undefined,

    /** Switching off deletes everything recorded; denying an app deletes its states. */
    configure(options: { enabled?: unknown; denylist?: unknown }): TimelineSettings & { entries: number } {
      const before = settings()
      const enabled = typeof options.enabled === 'boolean' ? options.enabled : before.enabled
      const denylist = options.denylist === undefined ? before.denylist : parseDenylist(options.denylist)
      knownSettings = { enabled, denylist }
      if (before.enabled && !enabled) clear()
      if (JSON.stringify(knownSettings) !== JSON.stringify(before)) {
        files.writeSettings(knownSettings)
        console.log(`[jarn-timeline] switch=${enabled ? 'on' : 'off'} denylist=${denylist.length}`)
      }
      return { enabled, denylist, entries: ring().entries.length }
    },

    /** The state is in the ring when this returns; the promise resolves once its thumbnail is stored, too. */
    async record(observation: TimelineObservation): Promise<ScreenTimelineEntry | undefined> {
      if (!settings().enabled || !observation.app.trim()) return undefined
      const refusal = refusalOf(observation)
      if (refusal) {
        note(`skipped ${refusal} (nothing recorded)`)
        return undefined
      }
      const { entry, created } = addToRing(ring().entries, observation)
      saveSoon()
      if (created) await storeThumb(entry, observation)
      return structuredClone(entry)
    },

    mark(kind: TimelineMark['kind'], taskId: string): TimelineMark | undefined {
      if (!settings().enabled || !taskId) return undefined
      const { entries, marks } = ring()
      const entryId = entries.at(-1)?.id
      const mark = { kind, taskId: taskId.slice(0, 80), at: Date.now(), ...(entryId && { entryId }) }
      marks.push(mark)
      saveSoon()
      return mark
    },
  }
}
