import type { Dialogs } from '../../platform/dialogs.ts'
import { createSerialQueue } from '../../shared/util/serial-queue.ts'
import { unrefTimer } from '../../shared/util/unref-timer.ts'
import { nameInQuestion } from '../safety/gate/rules/confirm-question.ts'
import type { PhoneDevice } from './phone-devices.ts'

/** A phone repeats its request while it waits, and its last one may arrive after the dialog closed. */
const KEEP_ANSWER_MS = 5000

interface Answer {
  allowed: Promise<boolean>
  /** Whether this request opened the dialog. The others wait for the same answer. */
  first: boolean
}

/** Creates the question whether a new phone may use Jarn here. Only one dialog is open at a time. */
export function createAllowPhone(dialogs: Dialogs) {
  const inTurn = createSerialQueue()
  const pending = new Map<string, Promise<boolean>>()

  async function ask(name: string): Promise<boolean> {
    const pressed = await dialogs.showMessage({
      type: 'question',
      message: `Allow "${nameInQuestion(name)}" to use Jarn on this computer?`,
      detail:
        'It will be able to send Jarn tasks, see your screen through the live view, and reply to your coding agents. You can remove it any time in Profile → Pair your phone.',
      buttons: ['Allow', "Don't Allow"],
      defaultButton: 1,
      cancelButton: 1,
    })
    return pressed === 0
  }

  return function allowPhone({ id, publicKey, name }: PhoneDevice): Answer {
    const phone = JSON.stringify([id, publicKey])
    const asked = pending.get(phone)
    if (asked !== undefined) return { allowed: asked, first: false }
    const forget = () => unrefTimer(setTimeout(() => pending.delete(phone), KEEP_ANSWER_MS))
    const allowed = inTurn(() => ask(name))
    pending.set(phone, allowed)
    allowed.then(forget, forget)
    return { allowed, first: true }
  }
}
