import { describe, expect, it } from 'vitest'
import type { GuideElement } from '../../../shared/desktop/guide-element.ts'
import { isCoachAsk } from './asks/kinds.ts'
import { coachTargetAppOf } from './asks/target-app.ts'
import { isTerminalSetupAsk, playgroundSlug } from './asks/terminal-setup.ts'
import { asksToWait, coachActionOf, readLearner } from './asks/utterances.ts'
import { coachLaunchStepOf, isSameDestination } from './steps/launch.ts'
import { coachPreTypeCandidate } from './steps/pre-type.ts'
import { RepeatWatch } from './steps/repeats.ts'
import { coachRequiredActionOf } from './steps/step.ts'
import {
  coachTextTarget,
  coveredByOther,
  findMatchingElement,
  resolveTargetRect,
  snapsToControl,
} from './steps/target.ts'
import { parseNumberedStops } from './tour/beats.ts'
import { buildFallbackTourStops } from './tour/fallback.ts'

const INSTALLED = [
  'Slack',
  'Notes',
  'Claude',
  'Visual Studio Code',
  'Google Chrome',
  'Adobe Photoshop 2024',
  'Jarn',
]
const box = (x: number, y: number, w = 20, h = 20) => ({ x, y, w, h })
const element = (label: string, x: number, y: number, tag = 'button'): GuideElement => ({
  index: 1,
  label,
  tag,
  bbox: box(x, y),
  inViewport: true,
})

describe('asks', () => {
  it.each([
    ['How do I send a file in Slack?', false, 'Slack'],
    ['crop with photoshop, then post to slack', false, 'Adobe Photoshop 2024'],
    ['debug in vscode', true, 'Visual Studio Code'],
    ['add a hook in claude code', true, ''],
    ['take better notes', false, ''],
    ['work with notes in Slack', true, 'Slack'],
    ['mute a slack channel', true, ''],
    ['change the voice in Jarn', false, ''],
  ])('finds the app of "%s"', (ask, pointedOnly, app) =>
    expect(coachTargetAppOf(ask, INSTALLED, { pointedOnly })).toBe(app),
  )

  it.each([
    ['Help me install llama.cpp', 'llama-cpp', true],
    ['Set up the Gleam programming language', 'gleam', true],
    ['Set up Slack for my language', 'slack', false],
    ['Python is what?', 'python', false],
    ['help me get started', 'new-project', false],
  ])('tells whether "%s" is set up in a terminal', (ask, slug, isTerminal) => {
    expect([playgroundSlug(ask), isTerminalSetupAsk(ask, INSTALLED)]).toEqual([slug, isTerminal])
  })

  it.each([
    ['Walk me through exporting a PDF', true],
    ['How do I write a formula?', true],
    ['Give me a tour, step by step', false],
    ['Could you research how to export a PDF', false],
    ['Show me how a lock works, and how does a key work', false],
  ])('tells whether "%s" asks for coaching', (ask, expected) => expect(isCoachAsk(ask)).toBe(expected))

  it.each([
    ['Okay, next.', 'next'],
    ['done', 'next'],
    ['go back', 'back'],
    ["I'm done", 'close'],
    ['stop', 'close'],
    ['hold on', null],
    ['next song', null],
    ['I clicked it', 'next'],
    ["what's next?", 'next'],
    ['skip this one', 'next'],
    ['can we go back?', 'back'],
    ["I'll take it from here", 'close'],
    ['no thanks', 'close'],
    ["thanks, that's all", 'close'],
    ["okay, I'm there", 'next'],
    ["it's there", null],
    ['wait a second', null],
  ])('reads "%s" as the action %s', (text, action) => expect(coachActionOf(text)).toBe(action))

  it.each([
    ['no, wait', 'wait'],
    ['wait, no', 'wait'],
    ['Can you wait a second?', 'wait'],
    ['I want you to wait', 'wait'],
    ["I'm almost there", 'wait'],
    ["it's still loading", 'wait'],
    ['wait, stop', 'close'],
    ['wait until Mara answers', null],
  ])('reads "%s" as %s', (text, reading) =>
    expect(coachActionOf(text) ?? (asksToWait(text) ? 'wait' : null)).toBe(reading),
  )

  it.each([
    ['where?', 'remark'],
    ['the button is greyed out', 'remark'],
    ['is this free?', 'remark'],
    ['please go slower', 'remark'],
    ['what does Share do?', 'remark'],
    ['What is the weather?', 'remark'],
    ["I don't see it, can you highlight it?", 'remark'],
    ["there's a message: enter your code", 'remark'],
    ['save as what?', 'remark'],
    ['create an account first, or later?', 'remark'],
    ['stop moving the ring', 'remark'],
    ['can you open Slack?', null],
    ['skip this', 'remark'],
    ['go back', 'remark'],
    ["I'm done", 'next'],
    ['I clicked it', 'next'],
    ['I see it', 'wait'],
    ['thanks', 'wait'],
    ["thanks, that's all", 'close'],
    ['I found a typo in the report, fix the report', null],
    ["I can't hear you, turn up the volume", null],
    ['open Slack', null],
  ])('reads "%s", said at a step, as %s', (text, expected) => expect(readLearner(text)).toBe(expected))
})

describe('steps', () => {
  it.each([
    ['click', 'Now type your email', 'type'],
    ['point', 'Click Save', 'click'],
    ['scroll', 'Scroll down', 'confirm'],
  ])('requires of a %s step "%s": %s', (action, say, required) =>
    expect(coachRequiredActionOf({ action, say })).toBe(required),
  )

  const context = {
    frontApp: 'Google Chrome',
    currentUrl: 'https://www.a.org/x',
    nativeApp: false,
    installed: INSTALLED,
    targetApp: '',
  }
  it.each([
    [{ say: 'Open the Slack desktop app on your Mac.' }, { kind: 'app', app: 'Slack' }],
    [{ say: 'Open Notes from Spotlight' }, { kind: 'app', app: 'Notes' }],
    [{ say: 'Go to b.org/docs in a new tab.' }, { kind: 'url', url: 'https://b.org/docs' }],
    [
      { say: 'Visit b.org.', action: 'navigate' },
      { kind: 'url', url: 'https://b.org/' },
    ],
    [{ say: 'Go there', action: 'navigate', navigateUrl: 'file:///etc/hosts' }, null],
    [{ say: 'Open Notes' }, { kind: 'app', app: 'Notes' }],
    [{ say: 'Open Notes', targetLabel: 'Notes' }, null],
    [{ say: 'Open Notes', targetRegion: box(0, 0, 0.1, 0.1) }, null],
    [
      { say: 'Open Notes from the Dock', targetLabel: 'Notes' },
      { kind: 'app', app: 'Notes' },
    ],
    [{ say: 'Open Chrome' }, null],
    [{ say: 'Go to a.org' }, null],
    [{ say: 'Open notes.txt' }, null],
    [{ say: 'Open the Slack settings' }, null],
  ])('launches for %o: %o', (step, launch) =>
    expect(coachLaunchStepOf({ action: 'click', ...step }, context)).toEqual(launch),
  )

  it('compares destinations without case, query and closing slash', () => {
    expect(isSameDestination('HTTPS://A.org/x/?q=1', 'https://a.org/x')).toBe(true)
    expect(isSameDestination('https://a.org/x', 'https://a.org/y')).toBe(false)
  })

  it.each([
    ['Terminal', { typeText: 'npm test\\n' }, false, 'npm test'],
    ['Terminal', { detail: 'Run: ls -l' }, false, 'ls -l'],
    ['Terminal', { typeText: 'ls\nrm x' }, false, undefined],
    ['Terminal', { typeText: 'ls\\nrm x' }, false, undefined],
    ['Terminal', { typeText: 'rm x\u000f' }, false, undefined],
    ['Notes', { typeText: 'ls' }, false, undefined],
    ['Safari', { say: 'Go to https://a.org/x…' }, false, 'https://a.org/x'],
    ['Safari', { say: 'Go to https://a.org/x' }, true, undefined],
    ['Safari', { say: 'Go to https://me:secret@a.org' }, false, undefined],
  ])('pre-types in %s for %o (ring: %s): %s', (frontmostApp, step, hasRing, text) => {
    expect(coachPreTypeCandidate({ action: 'type', say: '', ...step }, { frontmostApp, hasRing })?.text).toBe(
      text,
    )
  })

  it('is stuck at the third alike instruction, but not in a wizard or on neighbouring fields', () => {
    const stuck = (...says: string[]) => {
      const watch = new RepeatWatch()
      return says.map((say) => watch.isStuckOn(say)).indexOf(true)
    }
    expect(stuck('Click Share.', 'Close it', 'Now click share', 'Click Share')).toBe(3)
    for (const next of [
      'Click Next',
      'Click Next to continue.',
      'Klicke auf „Weiter“.',
      '「次へ」をクリックします。',
    ])
      expect(stuck(next, next, next, next)).toBe(-1)
    expect(stuck(...['name', 'city', 'street'].map((field) => `Type your ${field} into the form`))).toBe(-1)
  })
})

describe('targets', () => {
  const screen = {
    elements: [element('Save', 5, 5)],
    displays: [{ id: 2, active: true, bounds: { x: 1000, y: 0, width: 1000, height: 800 } }],
  }
  const targetRegion = { x: 0.75, y: 0.5, w: 0.5, h: 0.25 }
  it.each([
    [{ targetIndex: 1 }, box(5, 5)],
    [{ targetIndex: 2.5, targetRegion }, null],
    [{ targetRegion }, box(1750, 400, 250, 200)],
  ])('resolves %o', (step, rect) =>
    expect(resolveTargetRect({ action: 'click', say: '', ...step }, screen)).toEqual(rect),
  )

  it.each([
    ['Save', 799, true],
    ['Save', 800, false],
    ['', 60, true],
    ['', 61, false],
  ])('finds "%s" again %i points away: %s', (label, x, isFound) => {
    expect(
      findMatchingElement(element(label, 0, 0), [element('Other', 0, 0), element(label, x, 0)]) !== null,
    ).toBe(isFound)
  })

  it.each([
    [{ say: 'Click the Save Changes button' }, 'Save Changes'],
    [{ say: "Don't wait, and it's on “Export”." }, 'Export'],
    [{ say: 'Click Save', targetLabel: 'Don’t Save ⌘D' }, 'Don’t Save'],
    [{ say: 'Click Save', targetLabel: 'x' }, null],
  ])('looks for the text of %o', (step, text) =>
    expect(coachTextTarget({ action: 'click', ...step })).toBe(text),
  )

  it('snaps a guess only to a small control, and notices another control in its place', () => {
    expect([90, 100].map((w) => snapsToControl(box(0, 0), box(0, 0, w, 100)))).toEqual([true, false])
    expect(['Save As… ⇧⌘S', 'Cancel', ''].map((hit) => coveredByOther('save', hit))).toEqual([
      false,
      true,
      false,
    ])
  })
})

describe('tour stops', () => {
  it.each([
    [
      '1. A: one 3. C: three 2. B: two',
      [
        { target: 'A', explanation: 'one 3. C: three' },
        { target: 'B', explanation: 'two' },
      ],
    ],
    [
      '1) **"Settings"** (sidebar) - your account\n2. No separator\n3. Help: docs\n\nEnjoy',
      [
        { target: 'Settings', area: 'sidebar', explanation: 'your account' },
        { target: 'Help', explanation: 'docs' },
      ],
    ],
    [
      '1. **Inbox:** new mail\n2. 検索：探す',
      [
        { target: 'Inbox', explanation: 'new mail' },
        { target: '検索', explanation: '探す' },
      ],
    ],
    ['1. Only: one', []],
  ])('reads the list %j', (text, stops) => expect(parseNumberedStops(text)).toEqual(stops))

  it('picks the best controls, and visits them from the sidebar on', () => {
    const stops = buildFallbackTourStops({
      ask: 'show me export',
      ownerRect: box(0, 0, 1000, 800),
      knowledgeBlock: '- Search: finds a note by its words | keys: ⌘F',
      maxStops: 3,
      elements: [
        element('Export ⌘E', 600, 400),
        element('Print', 600, 300),
        element('Search', 600, 10),
        element('Inbox', 10, 500),
        element('inbox', 10, 600),
        element('Close', 10, 10),
        element('Hello', 10, 200, 'text'),
      ],
    })
    expect(stops.map(({ explanation }) => explanation)).toEqual([
      'Inbox (in the sidebar) opens the Inbox section.',
      'Search: finds a note by its words',
      'Export (on this screen) opens the Export section.',
    ])
  })

  it('leads to no control that sends, deletes or pays', () => {
    const labels = ['Send', 'Empty Trash', 'Löschen', '送信', 'Buy now', '設定', 'Öffnen', 'Attach file']
    const elements = labels.map((label, at) => element(label, 10, 30 * at))
    expect(buildFallbackTourStops({ ask: '', elements }).map(({ target }) => target)).toEqual(labels.slice(5))
  })
})
