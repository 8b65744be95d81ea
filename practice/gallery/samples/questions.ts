/*
 * Defines the gallery samples in which the panel wants something from the user: a choice, a
 * confirmation, a check of an outgoing write, or a permission. Almost all are plain state and need
 * no main process. Only the edited write and the browser scripts sample go on to click, and only
 * the latter registers a reply. WRITE and NO_PERMISSIONS are bases that samples spread and then
 * override, which leaves the bases themselves unchanged.
 */
import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import type { PermissionCardPayload } from '../../../src/shared/ipc/permissions.ts'
import type { ConnectorWriteCard } from '../../../src/shared/island/records.ts'
import type { Sample } from './sample.ts'

/**
 * Fills both value and full of the Text field in WRITE, so the shown form and the complete form
 * are the same and cannot drift apart.
 */
const MESSAGE = 'The totals are fixed and the preview is up. Could you look at it before four?'

const LONG_SEND =
  'Should I send this in Chat? "The choir meets in the old school this time, because the hall has no heating. Bring the blue folder, and the list of those who sing on Sunday. Ben opens the door at six."'

/**
 * Pairs a fixed field with an editable one: the channel cannot be changed, the text can. The
 * edited sample clicks '[aria-label="Edit Text"]', so the label 'Text' and that selector belong
 * together.
 */
const WRITE: ConnectorWriteCard = {
  id: 'card',
  taskId: 'connector:card',
  service: 'Slack',
  action: 'Send message',
  summary: 'Send this message to #storefront?',
  details: [],
  moreFields: 0,
  fields: [
    { key: 'channel', path: ['channel'], label: 'Channel', value: '#storefront', editable: false },
    { key: 'text', path: ['text'], label: 'Text', value: MESSAGE, full: MESSAGE, editable: true },
  ],
  moreEditable: 0,
  account: 'ada@example.com',
  untrusted: true,
  expiresAt: 0,
}

/**
 * A card that asks for nothing. Samples spread it first and set only what they show, so anything
 * they leave out comes from here: both samples with relaunch: true keep relaunchFor 'screen'. The
 * spread is shallow, and the restart and scripts samples share this very missing array, so nothing
 * should change it in place.
 */
const NO_PERMISSIONS: PermissionCardPayload = {
  missing: [],
  automation: false,
  reason: '',
  relaunch: false,
  relaunchFor: 'screen',
  pageJs: null,
}

/**
 * Numbers in the wording are typed by hand. 'question about files' says "2" in its question and in
 * its summary, so a third path in items means editing both. When there is a single file, its path
 * is repeated in the question, target, body and items, and all four have to agree.
 */
export const QUESTIONS: Record<string, Sample> = {
  'question with choices': {
    state: {
      question: 'Which note should get the shopping list?',
      choices: ['Groceries', 'Weekend in Porto', 'A new note'],
    },
  },
  'question with apps': {
    state: { question: 'What should I call this workspace?', members: ['Notes', 'Browser', 'Terminal'] },
  },
  'question to confirm': {
    state: {
      question: 'Run this command?',
      choices: ['Yes', 'No'],
      loopConfirm: {
        title: 'Run a command',
        summary: 'Run this command in storefront?',
        effect: 'delete',
        target: 'Terminal',
        body: 'rm -rf node_modules/.cache && npm run build',
      },
    },
  },
  'question about files': {
    state: {
      question: 'Okay to delete all 2?',
      choices: ['Yes', 'No'],
      loopConfirm: {
        title: 'Move to the Trash',
        summary: 'Want me to move these 2 to the Trash?',
        effect: 'delete',
        channel: 'Files',
        items: ['~/Documents/Old drafts/chapter one.md', '~/Documents/Old drafts/notes.txt'],
      },
    },
  },
  'question about a file': {
    state: {
      question: 'Okay to delete this: ~/Documents/Letters/Landlord.txt?',
      choices: ['Yes', 'No'],
      loopConfirm: {
        title: 'Move to the Trash',
        summary: 'Want me to move this to the Trash?',
        effect: 'delete',
        channel: 'Files',
        target: '~/Documents/Letters/Landlord.txt',
        body: '~/Documents/Letters/Landlord.txt',
        items: ['~/Documents/Letters/Landlord.txt'],
      },
    },
  },
  'question about a message': {
    state: {
      question: 'Should I send this in Chat? "It\'s platform 4."',
      choices: ['Yes', 'No'],
      loopConfirm: {
        title: 'Confirm send',
        summary: 'Should I send this in Chat? "It\'s platform 4."',
        effect: 'send',
        channel: 'On screen',
        target: 'Chat',
        recipient: 'Mara Lind',
        body: 'Should I send this in Chat? "It\'s platform 4."',
      },
    },
  },
  'question with a long notice': {
    state: {
      question: LONG_SEND,
      choices: ['Yes', 'No'],
      loopConfirm: {
        title: 'Confirm send',
        summary: LONG_SEND,
        effect: 'send',
        channel: 'On screen',
        target: 'Chat',
        recipient: 'Mara Lind',
        body: LONG_SEND,
      },
      voiceNotice: 'Here are the headlines.\n'.repeat(16),
    },
  },
  'question write': { state: { writeConfirm: WRITE } },
  'question write edited': {
    state: { writeConfirm: { ...WRITE, untrusted: false, edited: true } },
    clicks: ['[aria-label="Edit Text"]'],
  },
  'permission screen': {
    state: {
      permission: {
        ...NO_PERMISSIONS,
        reason:
          'To guide you on screen, allow Jarn in System Settings → Privacy & Security → Screen Recording, then choose Recheck. You can still ask text and memory questions.',
        missing: [{ id: 'screen', name: 'Screen Recording', why: '', action: 'settings' }],
      },
    },
  },
  'permission several': {
    state: {
      permission: {
        ...NO_PERMISSIONS,
        relaunch: true,
        missing: [
          { id: 'ax', name: 'Accessibility', why: '', action: 'settings' },
          { id: 'mic', name: 'Microphone', why: '', action: 'prompt' },
        ],
      },
    },
  },
  'permission restart': { state: { permission: { ...NO_PERMISSIONS, relaunch: true } } },
  'permission scripts': {
    state: { permission: { ...NO_PERMISSIONS, pageJs: { app: 'Safari' } } },
    // Answers the request that the click on the grant button leads to. Scripts come back as
    // enabled while Safari is not running, so the card is seen in a state other than plain
    // success. The app name must match the one in pageJs.
    events: (main) =>
      main.answer(IPC_DOMAIN.permissions, 'jarn:browserPage:enable', () => ({
        enabled: true,
        browsers: [{ app: 'Safari', state: 'not-running' }],
      })),
    clicks: ['[data-slot="permission-grant"] button'],
  },
}
