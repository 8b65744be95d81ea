/*
 * Checks the target of a file dialog request and then has the dialog of the current system
 * answered with it. The path is made absolute, compared with the protected folders and looked up
 * on disk before any input is sent. macOS requests go to one helper call and Windows requests to
 * the dialog driver; other systems get a failure. Errors from each route end up as one of the
 * DialogError values, and thrown ones become "failed".
 */
import type { SystemName } from '../../../../platform/operating-system.ts'
import type { AxRpcReply } from '../../../../shared/desktop/helper/daemon.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import {
  expandMacSymlinkAliases,
  isDefaultSensitivePath,
  normalizeTargetPath,
  pathRules,
  resolveDeepestRealpath,
} from './paths.ts'
import type { DialogError, DialogFileRequest, DialogFileResult } from './request.ts'
import { driveWindowsDialog, type WindowsDialogDeps } from './windows-dialog.ts'

const DEFAULT_TIMEOUT_MS = 6000
const MAX_TIMEOUT_MS = 30_000

export interface DialogDeps extends WindowsDialogDeps {
  platform: SystemName
  home: string
  /** True inside a folder that the user blocked or that Jarn protects. */
  isBlocked(path: string): boolean
  stat(path: string): Promise<{ isFile(): boolean; isDirectory(): boolean } | null>
  realpath(path: string): Promise<string | null>
  macDialogFile(request: DialogFileRequest, signal?: AbortSignal): Promise<AxRpcReply<{ method?: string }>>
}

/**
 * The most specific text decides: the error in the data, then the message, then the reason. A
 * reason of "failed" with the message "no-active-dialog" gives no_dialog. Cancellation and missing
 * permission are tested before the looser patterns.
 */
function mapMacErrorReason(reason: string, message?: string, data?: { error?: unknown }): DialogError {
  const token = (textOr(data?.error, '') || message || reason).toLowerCase()
  if (reason === 'aborted' || token === 'aborted') return 'cancelled'
  if (reason === 'permission_denied' || token === 'not-trusted') return 'permission_denied'
  if (/no_dialog|no-active-dialog/.test(token)) return 'no_dialog'
  if (/dismiss_timeout|dialog-still-open/.test(token) || reason === 'timeout') return 'dismiss_timeout'
  return reason === 'invalid_params' ? 'invalid_path' : 'failed'
}

/** Whether the path is in a sensitive or blocked folder, under any of its spellings or through a link. */
export async function isForbiddenPath(
  path: string,
  deps: Pick<DialogDeps, 'platform' | 'home' | 'isBlocked' | 'realpath'>,
): Promise<boolean> {
  const { platform, home } = deps
  // The real home is needed as well, because a resolved path no longer starts with the home folder
  // when that is reached through a link.
  const [real, homeReal] = await Promise.all([resolveDeepestRealpath(path, deps), deps.realpath(home)])
  // When nothing could be resolved, the path as given is still checked.
  return [path, real ?? path]
    .flatMap((each) => expandMacSymlinkAliases(each, platform))
    .some((each) => isDefaultSensitivePath(each, home, platform, homeReal) || deps.isBlocked(each))
}

/** Answers the system's Open, Save or Choose Folder dialog with a path. The operator never rejects. */
export function createDialogFileOperator(deps: DialogDeps) {
  const { platform, home } = deps
  type Outcome = Pick<DialogFileResult, 'path' | 'method' | 'error' | 'message'>

  /** The file name is joined first, so that the check also sees a name such as "../.ssh/config". */
  function targetOf({ op, path = '', filename }: DialogFileRequest): string | null {
    const given = normalizeTargetPath(path, home, platform)
    if (!given || op !== 'save' || !filename?.trim()) return given
    const rules = pathRules(given, platform)
    if (rules.basename(given) === filename.trim()) return given
    return normalizeTargetPath(rules.join(given, filename.trim()), home, platform)
  }

  async function checkTarget(request: DialogFileRequest): Promise<Outcome> {
    const { op } = request
    const path = targetOf(request)
    const invalid = (message: string): Outcome => ({ error: 'invalid_path', message })
    if (!path) return invalid('dialog_file needs an absolute path, or one that starts with ~')
    // Comes before the lookups of the target, so a protected path gets the same answer whether or
    // not it exists.
    if (await isForbiddenPath(path, deps))
      return {
        error: 'permission_denied',
        message: `${path} is in a protected folder; the dialog was not touched`,
      }
    const entry = await deps.stat(path)
    if (op === 'open' && !entry) return invalid(`there is no file at ${path}`)
    if (op === 'select_folder' && !entry?.isDirectory()) return invalid(`there is no folder at ${path}`)
    // Opening and choosing a folder need no more than the checks above. A save may name a new
    // file, but its folder must exist.
    if (op !== 'save') return { path }
    if (entry?.isDirectory()) return invalid(`${path} is a folder; a save needs a file name too`)
    const folder = pathRules(path, platform).dirname(path)
    return (await deps.stat(folder))?.isDirectory() ? { path } : invalid(`there is no folder at ${folder}`)
  }

  async function operate(request: DialogFileRequest, signal?: AbortSignal): Promise<Outcome> {
    const { op, pid } = request
    // Cancelling needs no path, so it skips the checks and has an empty target.
    const target = op === 'cancel' ? {} : await checkTarget(request)
    if (target.error) return target
    // The checks above wait for the disk, so the request may have been cancelled before the dialog
    // is reached.
    if (signal?.aborted) return { error: 'cancelled' }
    // A timeout that is missing, 0 or NaN becomes 6000 ms; 50000 is cut to 30000 and a negative
    // one raised to 1.
    const timeoutMs = clamp(request.timeoutMs || DEFAULT_TIMEOUT_MS, 1, MAX_TIMEOUT_MS)
    // The checked path replaces the one from the request. The file name is left out because it is
    // already part of that path.
    const checked = { op, ...target, ...(pid && { pid }), timeoutMs }
    if (platform === 'win32') {
      const error = await driveWindowsDialog(checked, deps, signal)
      return error ? { ...target, error } : { ...target, method: 'uia' }
    }
    if (platform !== 'darwin')
      return { error: 'failed', message: 'file dialogs cannot be operated on this system' }
    const reply = await deps.macDialogFile(checked, signal)
    if (reply.ok) return { ...target, method: reply.result.method }
    return { ...target, error: mapMacErrorReason(reply.error.reason, reply.error.message, reply.error.data) }
  }

  return async (request: DialogFileRequest, signal?: AbortSignal): Promise<DialogFileResult> => {
    const outcome = await operate(request, signal).catch(
      (error): Outcome => ({ error: 'failed', message: messageOf(error) }),
    )
    const ok = !outcome.error
    // The order of the spreads matters: after an abort, "cancelled" replaces whatever error the
    // interrupted step gave. An outcome without an error stays a success even if the signal was
    // aborted.
    return {
      ok,
      op: request.op,
      dismissed: ok,
      ...outcome,
      ...(!ok && signal?.aborted && { error: 'cancelled' }),
    }
  }
}
