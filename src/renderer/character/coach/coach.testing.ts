import { vi } from 'vitest'
import type { GuideElement } from '../../../shared/desktop/guide-element.ts'
import { EMPTY_KNOWLEDGE } from '../../../shared/ipc/app-knowledge.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { LOOP_IPC } from '../../../shared/ipc/loop.ts'
import type { GuideEvent } from '../../../shared/loop/events.ts'
import type { LoopOutcome } from '../../../shared/loop/outcome.ts'
import type { CoachAction, CoachStepCard } from '../../../shared/overlay/step-card.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { openWindow } from '../window/app.testing.ts'
import type { CoachBridge } from './run.ts'
import type { CoachStep } from './steps/step.ts'

/** Long enough for the screen to count as settled and the next step to come up. */
export const NEXT_STEP_MS = 1500

const button = (index: number, label: string): GuideElement => ({
  index,
  label,
  tag: 'button',
  bbox: { x: 100 * index, y: 10, w: 60, h: 20 },
  inViewport: true,
})

/** Ten pixels, of which only the first has the shade of the small area. */
const thumbOf = ({ shade, corner }: { shade: number; corner: number }) =>
  btoa(String.fromCharCode(corner || shade).repeat(4) + String.fromCharCode(shade).repeat(36))

/** The character window in front of a desktop and a backend that the test plays. */
export async function openCoach() {
  const page = await openWindow()
  const elements = [button(1, 'Save'), button(2, 'Share'), button(3, 'Copy')]
  const desktop = {
    front: 'Notes',
    shade: 0,
    corner: 0,
    clipboard: 'old',
    ring: '',
    card: null as CoachStepCard | null,
  }
  const steps: (CoachStep | null)[] = []
  const sent: JsonObject[] = []
  const bridge = {
    getDeviceId: async () => 'device',
    installedApps: async () => ['Notes', 'Calendar'],
    frontmostApp: async () => desktop.front,
    runningAppsDetailed: async () => [{ name: 'Notes', pid: 7 }],
    readClipboard: async () => desktop.clipboard,
    workspacesList: async () => [],
    atlasKnowledgeForAsk: vi.fn(async () => EMPTY_KNOWLEDGE),
    getOfficialSteps: async () => null,
    learnBackground: async () => ({ ok: true, text: 'Choose Share in the toolbar.' }),
    axDigest: async () => ({ ok: true, elements }),
    activateApp: vi.fn(async () => ({ ok: true })),
    execAction: vi.fn<CoachBridge['execAction']>(async () => ({ ok: true })),
    openUrl: vi.fn(async (_url: string) => ({ ok: true })),
    openApp: vi.fn(async (_name: string) => ({ ok: true, ready: true })),
    computerTurn: async (request) =>
      request?.thumbOnly
        ? { ok: true, thumb: thumbOf(desktop) }
        : { ok: true, screenshot: 'jpeg', elements, frontApp: desktop.front },
    async showCoachStep(card) {
      desktop.card = card
      return { ok: true }
    },
    async overlayRing(rect, anchor) {
      desktop.ring = anchor?.label ?? ''
      return anchor?.text ? { ok: false } : { ok: true, anchored: true, provenance: 'ax', rect }
    },
    async overlayHideRing() {
      desktop.ring = ''
    },
    edge: {
      ...window.jarn.edge,
      async guide({ body }) {
        sent.push(body as JsonObject)
        const { mode } = body as JsonObject
        const reply =
          mode === 'plan'
            ? { milestones: ['First', 'Second'] }
            : mode === 'coach' && steps[0] && { step: steps.shift() }
        return reply
          ? { ok: true, status: 200, body: { success: true, ...reply } }
          : { ok: false, status: 502, body: null }
      },
    },
  } satisfies Partial<CoachBridge>
  Object.assign(window.jarn, bridge)
  page.main.answer(IPC_DOMAIN.island, 'jarn:island:nudgeFocus', () => {})
  page.main.answer(IPC_DOMAIN.loop, LOOP_IPC.mayOpen, () => true)

  async function start(said: string, guide: Pick<GuideEvent, 'action' | 'stops'>): Promise<void> {
    await page.ask(said)
    page.send({ kind: 'guide', text: said, app: 'Notes', ...guide })
    await page.end({ steps: [{ tool: 'guide', state: 'verified' }] as LoopOutcome['steps'] })
  }

  return {
    ...page,
    bridge,
    elements,
    desktop,
    sent,
    tour: (stops?: GuideEvent['stops']) => start('Give me a tour', { action: 'tour', stops }),
    walk(...given: CoachStep[]) {
      steps.push(...given)
      return start('Show me how to share a note', { action: 'walk' })
    },
    async press(action: CoachAction) {
      page.main.emit(IPC_DOMAIN.overlay, 'overlay:coachAction', action)
      await page.wait(NEXT_STEP_MS)
    },
    async clickRing() {
      page.main.emit(IPC_DOMAIN.overlay, 'overlay:ringSignal', { kind: 'clicked' })
      await page.wait(NEXT_STEP_MS)
    },
  }
}
