/*
 * Builds the sources of this computer from the parts the app passes in, and returns what other
 * areas may use of them. One helper function is wrapped layer by layer, and the calendar, the
 * reminders, the source list, the access prompts and the answers all call the outermost layer.
 * `sources` has to be built before `access`, which reads and sets the messages switch through it.
 * The IPC handlers are registered only when the lifecycle starts, and `access` is disposed of when
 * the app is about to quit.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { TimerEntry } from '../../../shared/daily/timers/entry.ts'
import { CONNECTORS_IPC } from '../../../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { FolderReader } from '../../desktop/folder-reader.ts'
import type { Helper } from '../../desktop/helper/install.ts'
import type { SpotifyPlayer } from '../../desktop/media/spotify/player.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { watchConsentPrompt } from '../../permissions/consent-notice.ts'
import type { BlockedFolders } from '../../safety/blocked-folders/blocked-folders.ts'
import type { Storage } from '../../storage/install.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import { createFindFiles } from '../files/find-files.ts'
import { registerFileIpc } from '../files/register-file-ipc.ts'
import { createSpotlightTools } from '../files/spotlight-tools.ts'
import { fullDiskAccessState } from './access/full-disk-access.ts'
import { LocalAccess } from './access/local-access.ts'
import { createShellHooks } from './access/shell-hooks.ts'
import { createLocalAnswers } from './answers/answer-local-ask.ts'
import { createReadCalendar } from './calendar/read-calendar.ts'
import { createReadReminders } from './calendar/read-reminders.ts'
import { localSourceCatalog } from './catalog.ts'
import { jarnAxLocalHelper } from './helper.ts'
import { withObsidian } from './obsidian/obsidian-ops.ts'
import { createLocalSources } from './sources.ts'
import { withSpotify } from './with-spotify.ts'
import { withoutApps } from './without-apps.ts'

interface LocalSourcesAreaDeps {
  platform: Pick<Platform, 'application' | 'filePicker' | 'messages' | 'os' | 'windows'>
  lifecycle: Lifecycle
  storage: Pick<Storage, 'settings'>
  surfaces: Pick<Surfaces, 'getCharacterWindow' | 'updateIsland'>
  helper: Pick<Helper, 'runHelperOnce'>
  playOnSpotify: SpotifyPlayer
  blockedFolders: BlockedFolders
  /** Jarn's own timers, which also keep the reminders that are due soon. */
  timers(): readonly TimerEntry[]
  /** Reads folders for an ask of the user. */
  folderReader: FolderReader
}

/** The calendar, contacts, notes and files of this computer, and what the user lets Jarn read of them. */
export function installLocalSources(deps: LocalSourcesAreaDeps) {
  const { platform, lifecycle, storage, surfaces, helper, blockedFolders, timers } = deps
  const { application, filePicker, messages, os, windows } = platform
  const { updateIsland, getCharacterWindow } = surfaces

  // Obsidian's ops are answered in this process and don't reach the helper program; every other op
  // goes on to it.
  const run = withObsidian(jarnAxLocalHelper(os.name, helper.runHelperOnce), {
    home: os.homeFolder,
    reader: deps.folderReader,
    blocked: blockedFolders,
  })
  // Anything that runs an op should take `guarded`, not `run`, which lacks both the Spotify player
  // and the layer that is given `axControlAllowed`.
  const guarded = withoutApps(withSpotify(run, deps.playOnSpotify), axControlAllowed)
  const watchPrompt = <Reply>(name: string, request: Promise<Reply>) =>
    watchConsentPrompt(name, request, updateIsland)
  // Gives the first path picked, or null when the picker returns an empty list.
  const pickFolder = async (request: { title: string; buttonLabel: string }) =>
    (await filePicker.pickFiles({ ...request, filters: [], folder: true }))[0] ?? null
  // The file search gets `runHelperOnce` directly, so the layers of `guarded` don't apply to it.
  // That is why the blocked folders are passed in here as well.
  const findFiles = createFindFiles({
    home: os.homeFolder,
    blocked: blockedFolders,
    ...createSpotlightTools(os, helper.runHelperOnce),
  })

  const readCalendar = createReadCalendar(guarded)
  const entries = localSourceCatalog(os.name)
  const { openSettings, send, onAppActive } = createShellHooks({
    os,
    application,
    windows,
    getCharacterWindow,
  })
  const sources = createLocalSources({
    helper: guarded,
    values: storage.settings,
    pickFolder,
    watchPrompt,
    findFiles,
    openSettings,
    fullDiskAccess: () => fullDiskAccessState(os.homeFolder, os.name),
  })
  // `sources` says `on` where `LocalAccess` and the answers take `enabled`, so this function and
  // `setMessagesRead` below translate between the two.
  const messagesRead = async () => ({ enabled: (await sources.messagesRead()).on })
  const access = new LocalAccess({
    helper: guarded,
    watchPrompt,
    messagesRead,
    openSettings,
    send,
    onAppActive,
    setMessagesRead: async (on) => ({ enabled: (await sources.setMessagesRead(on)).on }),
  })

  lifecycle.onStart('local sources', () => {
    registerFileIpc({
      messages,
      findFiles,
      pickFolder,
      blocked: blockedFolders,
      openPath: os.openPath,
      showInFolder: os.showInFolder,
    })
    createDomainIpcShim(messages, IPC_DOMAIN.connectors).handle(
      CONNECTORS_IPC.allowAccess,
      { callers: TASK_PAGES },
      (_event, source) => access.allow(source),
    )
  })
  lifecycle.onCleanUp('will-quit', 'local sources', () => access.dispose())

  return {
    entries,
    sources,
    /** Undefined for an ask that these sources don't answer at once. */
    answer: createLocalAnswers({
      helper: guarded,
      messagesRead,
      findFiles,
      home: os.homeFolder,
      // `timers()` is called each time the answers ask for reminders, so one added after the
      // install counts too. A timer that is no reminder, or has no label, is left out.
      ownReminders: () =>
        timers().flatMap(({ reminder, label, dueAt }) =>
          reminder && label ? { title: label, due: dueAt } : [],
        ),
      // Off macOS `entries` is empty, so this finds no entry for any service.
      entry: (service) => entries.find(({ id }) => id === service),
    }),
    readCalendar,
    readReminders: createReadReminders(guarded),
    /** Null while Jarn may not read the calendar. */
    async calendarEvents(fromMs: number, toMs: number) {
      // Every failed read ends as null, a timeout as much as missing access. A caller that needs
      // the reason uses `readCalendar` instead.
      const read = await readCalendar(fromMs, toMs)
      if (!read.ok) return null
      // An event without a meeting link loses its `video` key rather than carrying null, since
      // spreading null adds nothing.
      return read.events.map(({ video, ...event }) => ({ ...event, ...(video && { video }) }))
    },
  }
}
