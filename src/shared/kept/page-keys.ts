/*
 * Lists the storage keys of the pages as plain data, with the deletions that reach each one and
 * the way it keeps accounts apart. Nothing runs here: code that carries out a deletion can pick
 * the rows whose `deletes` names it, then use `at` and `of` to find the values. Unlike the places
 * in files.ts, the keys are all different and none is empty. One key can still begin another:
 * "jarn.sessions" also starts "jarn.sessionsEnabled", so a search by that bare prefix for the
 * copies of all accounts would find the switch too.
 */
import type { KeptRow } from './files.ts'

/**
 * Each row with this reason has an empty `deletes`. Deleting the whole memory therefore leaves the
 * `memoryOn` switch as the user set it, and `unsavedSettings` keeps what the account has yet to
 * receive.
 */
const SETTING = 'The user has set it, and takes it back there.'
/**
 * For values that reveal nothing the user said. `activeSession` is the one row with this reason
 * that a deletion reaches: it goes with the whole memory, and the text explains why 'facts' and
 * 'asks' leave it. A value that starts to hold the user's text can't keep this reason.
 */
const NO_WORDS = 'It holds a time or a mark, and none of your words.'

/**
 * Everything that the pages keep in their storage, which they share. `at` is the key. With "folder" the account's id
 * follows it, and with "record" it is stored beside the value.
 */
export const PAGE_KEYS = {
  sessions: {
    at: 'jarn.sessions',
    holds: 'your history',
    deletes: ['facts', 'asks', 'memory'],
    of: 'folder',
  },
  activeSession: {
    at: 'jarn.activeSession',
    holds: 'which work goes on',
    deletes: ['memory'],
    of: 'folder',
    stays: NO_WORDS,
  },
  conversation: {
    at: 'jarn.conversation',
    holds: 'your latest asks',
    deletes: ['facts', 'asks', 'memory'],
    of: 'folder',
  },
  spokenConversations: {
    at: 'jarn.realtimeSessions',
    holds: 'your spoken conversations',
    deletes: ['facts', 'asks', 'memory'],
    of: 'record',
  },
  outcomes: {
    at: 'jarn.userModel.outcomes',
    holds: 'how your asks ended',
    deletes: ['facts', 'asks', 'memory'],
    of: 'record',
  },
  deliveryQueue: {
    at: 'jarn.deliveryQueue',
    holds: 'results that you have not heard yet',
    deletes: ['memory'],
    of: 'record',
    stays: 'You wait for them.',
  },
  delegatedTasks: {
    at: 'jarn.delegatedTasks',
    holds: 'what you had coding agents do',
    deletes: ['asks', 'memory'],
    of: 'folder',
    stays: 'It goes on.',
  },
  gitHistory: {
    at: 'jarn.gitHistory',
    holds: 'which commits Jarn has read',
    deletes: ['memory'],
    of: 'folder',
    stays: 'It quotes no ask.',
  },
  webNotes: {
    at: 'jarn.learn.webNotes',
    holds: 'what the web said about tasks',
    deletes: ['asks', 'memory'],
    of: 'computer',
    stays: 'It holds public pages.',
  },
  saidTerms: {
    at: 'jarn.saidTerms',
    holds: 'the names that you say',
    deletes: ['asks', 'memory'],
    of: 'folder',
    stays: 'Speech recognition needs the names.',
  },
  memoryItems: {
    at: 'jarn.memory.items',
    holds: 'the memory of earlier versions',
    deletes: ['memory'],
    of: 'record',
    stays: 'The memory deletes from it itself.',
  },
  memoryScripts: {
    at: 'jarn.memory.script',
    holds: 'the scripts of earlier versions',
    deletes: ['memory'],
    of: 'record',
    stays: 'The memory deletes from it itself.',
  },
  nameSlot: { at: 'jarn.memory.nameSlot', holds: 'a mark', deletes: [], of: 'computer', stays: NO_WORDS },
  userNameMark: { at: 'jarn.memory.userName', holds: 'a mark', deletes: [], of: 'folder', stays: NO_WORDS },
  projectsMovedAt: {
    at: 'jarn.projects.migratedAt',
    holds: 'a time',
    deletes: [],
    of: 'computer',
    stays: NO_WORDS,
  },
  learntAt: { at: 'jarn.userModel.nightlyAt', holds: 'a time', deletes: [], of: 'computer', stays: NO_WORDS },
  mentionedResults: {
    at: 'jarn.resultChecks.mentioned',
    holds: 'the marks of earlier versions',
    deletes: [],
    of: 'computer',
    stays: NO_WORDS,
  },
  accountGates: {
    at: 'jarn.privacy.accountGates',
    holds: "the account's privacy settings",
    deletes: [],
    of: 'record',
    stays: SETTING,
  },
  unsavedSettings: {
    at: 'jarn.unsavedSettings',
    holds: 'settings that your account does not have yet',
    deletes: [],
    of: 'folder',
    stays: SETTING,
  },
  declinedDisplays: {
    at: 'jarn.declinedDisplays',
    holds: 'the displays whose workspaces you did not want',
    deletes: [],
    of: 'computer',
    stays: NO_WORDS,
  },
  memoryOn: { at: 'jarn.memory.enabled', holds: 'a switch', deletes: [], of: 'computer', stays: SETTING },
  styleOn: { at: 'jarn.memory.style', holds: 'a switch', deletes: [], of: 'computer', stays: SETTING },
  sessionsOn: { at: 'jarn.sessionsEnabled', holds: 'a switch', deletes: [], of: 'computer', stays: SETTING },
  speechMuted: { at: 'jarn.speech.muted', holds: 'a switch', deletes: [], of: 'computer', stays: SETTING },
  speechContract: {
    at: 'jarn.speech.contract',
    holds: 'a switch',
    deletes: [],
    of: 'computer',
    stays: SETTING,
  },
  outcomeInbox: { at: 'jarn.outcomeInbox', holds: 'a switch', deletes: [], of: 'computer', stays: SETTING },
  bluetoothMicrophone: {
    at: 'jarn.allowBluetoothMic',
    holds: 'a switch',
    deletes: [],
    of: 'computer',
    stays: SETTING,
  },
  benchmarkAudio: {
    at: 'jarn.benchmarkVirtualAudio',
    holds: 'a switch',
    deletes: [],
    of: 'computer',
    stays: SETTING,
  },
} as const satisfies Record<string, KeptRow>

/**
 * The names of the rows, such as `learntAt`, not the storage keys, such as
 * "jarn.userModel.nightlyAt". The two often differ, so a name has to be looked up in the table for
 * its `at` before storage is read.
 */
export type PageKeyName = keyof typeof PAGE_KEYS
