/*
 * Guards the artifact folders by path: one check turns down a tool call with a reason, the other
 * turns a crew path into an absolute one or throws.
 */
import { join } from 'node:path'
import { CREW_WORKER_ID_RE } from '../../../shared/tasks/crew-link.ts'
import { textOr } from '../../../shared/util/json.ts'
import type { CrewRules } from '../contract/worker-rules.ts'

const PREFIX = '@crew/'

/** Keeps the workers of a crew from writing into the same files. */
export const crewRules: CrewRules = {
  refusalOf(tool, input, link, { writer }) {
    const path = textOr(input.path, '')
    // The slash after the id matters: without it, worker a could write into the folder of worker
    // ab.
    return tool === 'write_file' && !writer && !path.startsWith(`${PREFIX}${link.workerId}/`)
      ? `Write only into your own artifact folder (${PREFIX}${link.workerId}/<file>); another worker holds the crew workspace.`
      : null
  },

  artifactTarget(path, artifactsRoot, ownWorkerId, mode) {
    const [, worker = '', ...parts] = path.split('/')
    if (path.length > 1024 || /[\0\\]/.test(path)) throw new Error('Use a path like @crew/<worker>/<file>.')
    if (worker && !CREW_WORKER_ID_RE.test(worker))
      throw new Error(`There is no crew worker named ${worker.slice(0, 40)}.`)
    if (parts.includes('..')) throw new Error('Path is outside the crew artifact folders.')
    if (mode === 'write' && (worker !== ownWorkerId || parts.every((part) => !part)))
      throw new Error(`Write into your own artifact folder, ${PREFIX}${ownWorkerId}/<file>.`)
    return join(artifactsRoot, worker, ...parts)
  },
}
