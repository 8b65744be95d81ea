/*
 * Builds the two tools with which a worker reads files and lists folders. Both send the model's
 * path through paths.pathFor before they touch the disk, then use the absolute path for access and
 * the display path in what the worker sees. Reading treats environment files apart and returns
 * their text with values redacted.
 */
import { basename } from 'node:path'
import { readRegularFileSync } from '../../../desktop/toolchain/read-regular-file.ts'
import { redactedEnv } from '../../../projects/files/environment-file.ts'
import { listOptions, listProject } from '../../../projects/files/list-project.ts'
import { isEnvironmentFile } from '../../../projects/files/protected-names.ts'
import { readProjectFile } from '../../../projects/files/read/read-project-file.ts'
import { readRange } from '../../../projects/files/read/read-range.ts'
import { errorCode } from '../../../storage/disk-full.ts'
import type { WorkerTool } from '../../contract/worker-tool.ts'
import type { ProjectPaths } from './project-paths.ts'

const ENVIRONMENT_MAX_BYTES = 256_000

export function createReadFile(paths: ProjectPaths): WorkerTool {
  return {
    isReadOnly: () => true,
    // A masked value would get into the file when the worker writes back what it read.
    masksSecrets: () => true,
    async run(input) {
      const range = readRange(input)
      // The flag lets pathFor accept an environment file as the last part of the path. Without it
      // such a file would be refused before the redaction below could run.
      const { absolute, display } = await paths.pathFor(input.path, { environment: true })
      if (isEnvironmentFile(basename(absolute))) {
        const text = readRegularFileSync(absolute, ENVIRONMENT_MAX_BYTES)
        if (text !== undefined) return redactedEnv(text, display)
      }
      try {
        const { content } = await readProjectFile(absolute, display || '.', range)
        return content || `${display} is empty.`
      } catch (error) {
        if (errorCode(error) === 'ENOENT') throw new Error(`There is no file ${display}.`)
        throw error
      }
    },
  }
}

export function createListFiles(paths: ProjectPaths): WorkerTool {
  return {
    isReadOnly: () => true,
    async run(input) {
      const options = listOptions(input)
      const { absolute, display } = await paths.pathFor(input.path || '.')
      // The listing names entries relative to the listed folder, while paths.isHidden expects them
      // relative to the worker's folder. For "src", the entry "a.ts" becomes "src/a.ts". The
      // worker's folder itself has an empty display and needs no prefix.
      const inProject = (path: string) => (display ? `${display}/${path}` : path)
      // What installed packages contain would fill the listing.
      const isHidden = (path: string) =>
        /(?:^|\/)node_modules\//.test(path) || paths.isHidden(inProject(path))
      return listProject(absolute, isHidden, options)
    },
  }
}
