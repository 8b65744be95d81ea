import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import type { BuildTools } from '../../../coding/build-tools/install.ts'
import type { ProjectOperations } from './operation.ts'

/** Says what the simulators, builds and dev servers of this Mac do. */
export const developerToolsOperation = ({ read }: BuildTools): ProjectOperations => ({
  developer_tools: {
    withoutProject: true,
    run: async ({ step }) => ({ ok: true, out: wrapUntrusted('developer tools', await read(step.target)) }),
  },
})
