/*
 * Builds the gallery samples of the profile tab. Each one pairs openPage with a function that
 * registers canned replies for the main process, and openPage runs that function before it emits
 * 'island:expand', so the replies are in place when the panel opens. The development build takes
 * over the whole set of settings replies and then adds or replaces a few, which makes the order of
 * those calls matter.
 */
import { DEFAULT_CHARACTER } from '../../../src/shared/character/catalog.ts'
import { NOTIFY_IPC } from '../../../src/shared/ipc/daily.ts'
import { FILES_IPC } from '../../../src/shared/ipc/files.ts'
import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import { MEMORY_IPC } from '../../../src/shared/ipc/memory.ts'
import { KNOCK_IPC } from '../../../src/shared/ipc/ptt.ts'
import type { MemoryItem } from '../../../src/shared/memory/item.ts'
import { ruleClaimKey } from '../../../src/shared/memory/learned.ts'
import { type Main, openPage } from './open-page.ts'
import type { Sample } from './sample.ts'

const { auth, background, memory, permissions, settings, voice } = IPC_DOMAIN

/**
 * The text doubles as id and as the source of claimKey, so two rules with the same text would
 * collide. A validTo that is left out, or is 0, adds no key at all: the first rule below has no
 * validTo, while the flight rule gets validFrom 1 and validTo 5. The cast means the compiler will
 * not report every field that is missing here.
 */
const rule = (text: string, validTo?: number): MemoryItem =>
  ({
    id: text,
    kind: 'preference',
    text,
    entities: {},
    source: 'explicit',
    claimKey: ruleClaimKey(text),
    salience: 1,
    createdAt: 1,
    validFrom: 1,
    lastUsedAt: 1,
    useCount: 0,
    pinned: true,
    ...(validTo && { validTo }),
  }) as MemoryItem

function playSettings(main: Main): void {
  main.answer(auth, 'jarn:auth:config', () => ({
    supabaseUrl: '',
    supabaseEnv: 'prod',
    devBuild: false,
    version: '0.1.0',
  }))
  main.answer(settings, 'jarn:voice:get', () => 'chill')
  main.answer(settings, 'jarn:character:get', () => DEFAULT_CHARACTER)
  main.answer(settings, 'jarn:loginItem:get', () => ({ openAtLogin: true, available: true }))
  main.answer(settings, 'jarn:privacy:set', () => ({ screenCapture: true, axControl: true }))
  // Mixes granted, denied and unknown, so that one page shows how each of these states looks.
  main.answer(permissions, 'jarn:permissions:state', () => ({
    screenRecording: 'granted',
    accessibility: 'granted',
    automation: 'unknown',
    microphone: 'denied',
    inputMonitoring: 'granted',
  }))
  main.answer(permissions, 'jarn:browserPage:state', () => ({
    enabled: true,
    browsers: [
      { app: 'Safari', state: 'on' },
      { app: 'Google Chrome', state: 'no-window' },
    ],
  }))
  main.answer(voice, KNOCK_IPC.state, () => ({ enabled: false, available: true }))
  main.answer(background, FILES_IPC.blockedFolders, () => ({ folders: ['/Users/ada/Documents/Taxes'] }))
  // The quiet hours run over midnight: the end, 07:00, is earlier on the clock than the start,
  // 22:00.
  main.answer(background, NOTIFY_IPC.getSettings, () => ({
    quietHours: { enabled: true, start: '22:00', end: '07:00' },
    muted: ['job'],
  }))
  main.answer(memory, 'jarn:userName', () => ({ name: 'Ada Lovelace', userId: 'ada', source: 'typed' }))
  main.answer(memory, 'jarn:screenTimeline:configure', () => ({
    enabled: true,
    denylist: ['mail'],
    entries: 0,
  }))
  main.answer(memory, MEMORY_IPC.load, () => ({
    items: [rule('Reply in English'), rule('Never book flights before 9 in the morning', 5)],
    revision: 1,
    scope: 'ada',
    legacyImported: true,
  }))
  // The contents are derived from the list of kinds. For example, 'trace' becomes id 'a:trace'
  // with askId 'a' and is on by default, 'screenshot' is the one kind that starts switched off,
  // and 'user-said' has an id of its own. A new kind needs a label in the lookup too.
  main.answer(memory, 'jarn:diag:prepare', () => ({
    summary: '2 asks in the last 30 minutes · median 4 s · slowest 9 s',
    events: 40,
    windowMinutes: 30,
    excluded: ['your files', 'passwords', 'what your other apps show'],
    bundle: {},
    contents: (['ask-text', 'spoken', 'trace', 'screenshot', 'user-said'] as const).map((kind) => ({
      id: kind === 'user-said' ? 'report:user-said' : `a:${kind}`,
      kind,
      label: {
        'ask-text': 'What you typed at 16:20',
        spoken: 'The 3 lines Jarn spoke at 16:20',
        trace: 'What Jarn clicked and typed at 16:20 and the apps it was in',
        screenshot: 'One picture of your screen from 16:20',
        'user-said': 'The correction you type below (what you meant instead)',
      }[kind],
      at: '2026-12-28T16:20:00Z',
      askId: kind === 'user-said' ? '' : 'a',
      defaultOn: kind !== 'screenshot',
    })),
  }))
}

function playDevelopmentBuild(main: Main): void {
  playSettings(main)
  // playSettings has already registered a reply on this channel, so this one has to come after it
  // and counts on the later registration winning.
  main.answer(auth, 'jarn:auth:config', () => ({
    supabaseUrl: '',
    supabaseEnv: 'local',
    devBuild: true,
    version: '0.1.0',
  }))
  main.answer(settings, 'jarn:devBadge:get', () => true)
  const [platform, pairedAt, lastSeenAt] = ['ios', '', '']
  // The expiry is worked out when the reply is asked for, not at load: 9.5 × 60,000 puts it
  // 570,000 ms ahead. The half minute keeps a countdown in whole minutes from changing while the
  // page is being drawn.
  main.answer(settings, 'jarn:phone:get', () => ({
    enabled: true,
    code: '44035808',
    codeExpiresAt: Date.now() + 9.5 * 60_000,
    link: 'ready',
    connected: 'Ada’s phone',
    phones: [
      { id: 'p1', name: 'Ada’s phone', platform, approved: true, pairedAt, lastSeenAt },
      { id: 'p2', name: 'Old phone', platform, approved: true, pairedAt, lastSeenAt },
    ],
  }))
}

/**
 * openPage puts the click on the tab first, and the selectors given here follow it. The one for
 * the voice menu matches only the start of the label, so it holds whichever voice is named after
 * "Voice:".
 */
export const PAGES: Record<string, Sample> = {
  'page profile development build': openPage('profile', playDevelopmentBuild),
  'page profile': openPage('profile', playSettings),
  'page profile menu': openPage('profile', playSettings, ['[aria-label^="Voice:"]']),
  'page profile report': openPage('profile', playSettings, ['[data-page="report"]']),
}
