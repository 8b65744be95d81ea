/*
 * Registers the channels through which task pages list, tile and move windows. Arguments from a
 * page are untyped, so they are reduced to plain text or numbers before the window operations see
 * them.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../../platform/messages.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { DesktopWindows } from './desktop-windows.ts'

const fromTask = { callers: TASK_PAGES }

/**
 * Text, null and missing values become NaN, so parsing does not throw and moveWindow can answer
 * with an ordinary error result. For example, the id '--all' arrives as NaN.
 */
const number = z.number().catch(Number.NaN)
const Sides = z.object({ x: number, y: number, w: number, h: number })
/**
 * Unknown keys are dropped, as zod objects do by default, so only these six numbers are passed on.
 */
const Target = Sides.extend({ pid: number, id: number })

/** A value that is not a number makes the move fail. */
const read = <Value>(type: z.ZodType<Value>, value: unknown): Value => type.parse(asObject(value) ?? {})

type WindowLayoutIpcDeps = Pick<DesktopWindows, 'listWindows' | 'tileTwoWindows' | 'moveWindow'>

export function registerWindowLayoutIpc(messages: MessageEndpoint, deps: WindowLayoutIpcDeps): void {
  const { listWindows, tileTwoWindows, moveWindow } = deps
  const { workspaces } = IPC_DOMAIN
  registerDomainOp(messages, workspaces, 'jarn:windows:list', fromTask, () => listWindows())
  registerDomainOp(messages, workspaces, 'jarn:windows:tile', fromTask, (_event, app) =>
    tileTwoWindows(textOr(app, '')),
  )
  registerDomainOp(messages, workspaces, 'jarn:windows:move', fromTask, (_event, target, to) =>
    moveWindow(read(Target, target), read(Sides, to)),
  )
}
