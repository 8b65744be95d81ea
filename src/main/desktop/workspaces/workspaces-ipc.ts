/*
 * Connects the workspace operations to message channels that pages can call. Arguments from a page
 * have no guaranteed type, so ids, names and lists are reduced to strings here before they reach
 * an operation. The operations do the real work and their results go back as they are, apart from
 * deletion, whose boolean is wrapped in an object. Leaving fullscreen and counting windows go
 * straight to the desktop windows and involve no saved workspace.
 */
import type { MessageEndpoint } from '../../../platform/messages.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { WorkspacePickResult } from '../../../shared/workspaces/workspaces.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { DesktopWindows } from '../windows/desktop-windows.ts'
import type { Workspaces } from './workspaces.ts'

/**
 * Passed with each registration below, so that the channels share one list of permitted callers.
 */
const fromTask = { callers: TASK_PAGES }

interface WorkspacesIpcDeps extends Pick<DesktopWindows, 'leaveFullscreen' | 'visibleWindowCounts'> {
  workspaces: Workspaces
  runWorkspacePicker(): Promise<WorkspacePickResult>
}

/**
 * Anything but a string becomes the empty string, so an operation never receives a number or an
 * object as an id.
 */
const text = (value: unknown): string => (typeof value === 'string' ? value : '')
/**
 * Keeps the strings and drops the rest: `['Notes', 3]` becomes `['Notes']`, and a value that is no
 * array becomes an empty list.
 */
const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((each) => typeof each === 'string') : []

export function registerWorkspacesIpc(messages: MessageEndpoint, deps: WorkspacesIpcDeps): void {
  const { workspaces: domain } = IPC_DOMAIN
  const { workspaces, leaveFullscreen, visibleWindowCounts, runWorkspacePicker } = deps
  registerDomainOp(messages, domain, 'jarn:workspaces:list', fromTask, workspaces.listWorkspaces)
  registerDomainOp(messages, domain, 'jarn:workspaces:preview', fromTask, workspaces.previewWorkspaceApps)
  registerDomainOp(messages, domain, 'jarn:workspaces:save', fromTask, (_event, name, apps) =>
    workspaces.saveWorkspace(text(name), texts(apps)),
  )
  // `ok` is also false when no row has the id, not only when the write fails.
  registerDomainOp(messages, domain, 'jarn:workspaces:delete', fromTask, (_event, id) => ({
    ok: workspaces.deleteWorkspace(text(id)),
  }))
  // The patch is passed on unconverted, because `updateWorkspace` takes an unknown value and
  // parses it itself.
  registerDomainOp(messages, domain, 'jarn:workspaces:update', fromTask, (_event, id, patch) =>
    workspaces.updateWorkspace(text(id), patch),
  )
  registerDomainOp(messages, domain, 'jarn:workspaces:recapture', fromTask, (_event, id) =>
    workspaces.recaptureWorkspaceLayout(text(id)),
  )
  // Rejects when the workspace no longer exists, unlike an update, which answers with an error
  // value.
  registerDomainOp(messages, domain, 'jarn:workspaces:applyGeometry', fromTask, (_event, id) =>
    workspaces.applyWorkspaceGeometry(text(id)),
  )
  registerDomainOp(messages, domain, 'jarn:workspaces:leaveFullscreen', fromTask, (_event, apps) =>
    leaveFullscreen(texts(apps)),
  )
  registerDomainOp(messages, domain, 'jarn:workspaces:visibleWindows', fromTask, (_event, apps) =>
    visibleWindowCounts(texts(apps)),
  )
  registerDomainOp(messages, domain, 'jarn:workspaces:folders', fromTask, (_event, id) =>
    workspaces.workspaceFolders(text(id)),
  )
  registerDomainOp(messages, domain, 'jarn:workspaces:pick', fromTask, runWorkspacePicker)
}
