import type { Platform } from '../../platform/platform.ts'
import { DAILY_IPC, NOTIFY_IPC, OPERATIONS_IPC, TIMER_IPC } from '../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import type { SessionStore } from '../account/session-store.ts'
import type { ReadCalendar } from '../connectors/local/calendar/read-calendar.ts'
import { jarnAxLocalHelper } from '../connectors/local/helper.ts'
import type { Helper } from '../desktop/helper/install.ts'
import type { Media } from '../desktop/media/install.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { watchConsentPrompt } from '../permissions/consent-notice.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import { axControlAllowed } from '../storage/privacy-gate.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'
import { createRelayToSurfaces } from '../surfaces/relay-to-surfaces.ts'
import { createBackgroundAsk, type StartTask } from './background-ask.ts'
import { taskPageOps } from './ipc.ts'
import { createMeetings } from './meetings/meetings.ts'
import { createNoticeIsland, type NoticeSurfaces } from './notifications/notice-island.ts'
import { recordNotification } from './notifications/record.ts'
import { createReminder } from './notifications/reminders.ts'
import { type NotifyRequest, NotifyRouter } from './notifications/router.ts'
import { SpokenQueue } from './notifications/spoken-queue.ts'
import { OperationHub } from './operations/hub.ts'
import { registerOperationOps } from './operations/ops.ts'
import { type ResultCheckDeps, registerResultCheckIpc } from './operations/result-checks.ts'
import { registerTimerOps } from './timers/ops.ts'
import { createTimerReports } from './timers/timer-reports.ts'
import { TimerStore } from './timers/timer-store.ts'

/** Without input for this long, the user may not be looking at the screen. */
const AWAY_AFTER_SECONDS = 60

export interface DailyDeps {
  platform: Pick<Platform, 'messages' | 'notifications' | 'os' | 'power' | 'screen' | 'windows'>
  lifecycle: Lifecycle
  surfaces: NoticeSurfaces & Pick<Surfaces, 'getCharacterWindow' | 'isIslandIdleVisible' | 'updateIsland'>
  helper: Pick<Helper, 'runHelperOnce'>
  media: Pick<Media, 'busy' | 'inMeeting'>
  memory: ResultCheckDeps['store']
  account: { auth: { sessions: Pick<SessionStore, 'read'> } }
  storage: { settings: Pick<KeyValueStore, 'get' | 'set'> }
  readCalendar: ReadCalendar
  isCalendarDisconnected(): boolean
  startTask: StartTask
}

/** Timers, notices from outside any ask, and the record of what the user has yet to be told. */
export function installDaily(deps: DailyDeps) {
  const { platform, lifecycle, surfaces, helper, media, memory, account, storage } = deps
  const { messages, notifications, os, power, windows } = platform
  const relayToSurfaces = createRelayToSurfaces(surfaces)
  const meeting: ResultCheckDeps['meeting'] = (options) => media.inMeeting({ ...options, announce: false })

  const hub = new OperationHub({
    storagePath: lifecycle.keep('operations', {
      asks: (askIds) => askIds ?? hub.eraseTold(),
      memory: () => hub.erase(),
    }),
    onChange: (snapshot) => void relayToSurfaces(OPERATIONS_IPC.update, snapshot),
  })
  const spoken = new SpokenQueue(surfaces.getCharacterWindow)
  const showOnIsland = createNoticeIsland(surfaces, platform.screen)
  const router = new NotifyRouter({
    storagePath: lifecycle.keep('notices'),
    islandIdle: surfaces.isIslandIdleVisible,
    userPresence() {
      if (power.isLocked()) return 'locked'
      return power.idleSeconds() >= AWAY_AFTER_SECONDS ? 'away' : 'present'
    },
    inMeeting: async () => (await meeting({})).quiet,
    notch: postIslandNotice,
    speak: (line) => spoken.post(line),
    open(notice) {
      // The character page puts a job's notice on a card, with the replies that it names.
      if (notice.kind === 'job') surfaces.showIsland({ force: true, reason: 'notification' })
      else showOnIsland(notice.body)
      relayToSurfaces(NOTIFY_IPC.opened, notice)
    },
    postOs: notifications.show,
    record: (entry) => recordNotification(hub, entry),
  })
  const notify = (request: NotifyRequest) => runSteps('a notice', () => router.notify(request))
  const timers = new TimerStore({
    storagePath: lifecycle.keep('timers'),
    ...createTimerReports({ publish: (report) => hub.publish(report), notify, system: os.name }),
  })
  const meetings = createMeetings({
    storagePath: lifecycle.keep('headsUps'),
    settings: storage.settings,
    readCalendar: deps.readCalendar,
    isCalendarDisconnected: deps.isCalendarDisconnected,
    busy: media.busy,
    notify,
    onHeadsUps: (headsUps) =>
      emitDomainEvent(surfaces.getIslandWindow(), IPC_DOMAIN.background, DAILY_IPC.headsUpEvent, headsUps),
    openAddress: os.openAddress,
    startBackgroundAsk: createBackgroundAsk(deps.startTask),
  })

  const addReminder = (request: unknown) =>
    createReminder(request, {
      axControlAllowed,
      helper: jarnAxLocalHelper(os.name, helper.runHelperOnce),
      watchPrompt: (name, request) => watchConsentPrompt(name, request, surfaces.updateIsland),
    })

  async function accountChanged(): Promise<void> {
    const session = await account.auth.sessions.read().catch(() => null)
    hub.setAccount(session?.user.id)
    timers.setAccount(session?.user.id)
  }

  lifecycle.onAccountChange('daily', accountChanged)
  lifecycle.onStart('daily', async () => {
    await accountChanged()
    hub.load()
    router.load()

    const handle = taskPageOps(messages)
    registerOperationOps(handle, hub)
    registerResultCheckIpc(handle, { meeting, isLocked: power.isLocked, store: memory, windows: windows.all })
    registerTimerOps(handle, timers)
    meetings.registerOps(handle)
    handle(NOTIFY_IPC.getSettings, () => router.getSettings())
    handle(NOTIFY_IPC.setSettings, (_event, next) => router.setSettings(next))
    handle(NOTIFY_IPC.takeSpoken, (event) => spoken.take(event.sender.id))
    handle(TIMER_IPC.reminderCreate, (_event, request) => addReminder(request))

    const stopWatchingSleep = power.on('resume', () => {
      timers.wake()
      meetings.wake()
    })
    lifecycle.onCleanUp('will-quit', 'daily', () => {
      stopWatchingSleep()
      timers.dispose()
      meetings.stop()
    })
    timers.start()
    meetings.start()
  })
  return { hub, timers, addReminder, notify, headsUps: meetings.headsUps }
}
