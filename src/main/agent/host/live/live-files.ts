/*
 * Connects the files tool to the computer's folders, trash, search and screen capture. Writes go
 * through a wrapper that tells the command policy about the path before storing the file. Pictures
 * become planner frames kept under the ask's id.
 */
import { screenCaptureAllowed } from '../../../storage/privacy-gate.ts'
import { isTaskText } from '../../../tasks/own-texts.ts'
import type { LoopOs } from '../../loop/os/loop-os.ts'
import type { Handles } from '../../names/handles.ts'
import { filesTool } from '../../tools/files/files-tool.ts'
import { createTakeScreenshot } from '../../tools/files/take-screenshot.ts'
import type { AgentDeps } from '../agent-deps.ts'
import { frameImageOf, type PlannerFrames } from '../planner-call/frames.ts'
import type { LiveSituation } from './situation.ts'

type FilesAreas = Pick<
  AgentDeps,
  'platform' | 'lifecycle' | 'storage' | 'windows' | 'perception' | 'blockedFolders' | 'commandPolicy'
>

interface FilesParts {
  handles: Handles
  loopOs: Pick<LoopOs, 'indexSearch'>
  frames: Pick<PlannerFrames, 'keepPicture'>
  userFront: LiveSituation['userFront']
}

/** The files tool, connected to this computer. */
export function liveFilesTool(
  { platform: { os }, lifecycle, storage, windows, perception, blockedFolders, commandPolicy }: FilesAreas,
  { handles, loopOs, frames, userFront }: FilesParts,
) {
  // Looked up once when the tool is built, then shared by every isOwnText check.
  const taskFolders = { tasks: lifecycle.placeOf('tasks'), reports: lifecycle.placeOf('taskReports') }
  return filesTool({
    home: os.homeFolder,
    knownFolders: os.knownFolders,
    system: os.name,
    blockedFolders,
    isOwnText: (path) => isTaskText(taskFolders, path),
    trash: os.trash,
    // A failed write rejects to the caller, and nothing here takes back the note about the path.
    async writeFile(path, content, mode) {
      // Noted first, so that no command runs the file in between.
      commandPolicy.noteOwnFile(path)
      await storage.userFiles.write(path, content, mode)
    },
    indexSearch: loopOs.indexSearch,
    takeScreenshot: createTakeScreenshot({
      ...perception.png,
      screenCaptureAllowed,
      screenRecordingGranted: perception.screenRecordingGranted,
      listWindows: windows.listWindows,
      handles,
      userFront,
    }),
    // Only the bytes change form, from a buffer to base64 text; the picture's other fields go to
    // frameImageOf as they are.
    showPicture: (askId, { data, ...picture }) =>
      frames.keepPicture(askId, frameImageOf({ ...picture, data: data.toString('base64') }), 'file'),
  })
}
