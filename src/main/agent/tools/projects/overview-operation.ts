import type { ProjectKnowledge } from '../../../projects/install-knowledge.ts'
import type { ProjectOperations } from './operation.ts'
import { outsideText } from './outside-text.ts'

/** Says how a project is built: its stack, its links and the files that show best how it works. */
export const overviewOperation = ({
  readSignals,
  readLinks,
  readExcerpts,
}: Pick<ProjectKnowledge, 'readSignals' | 'readLinks' | 'readExcerpts'>): ProjectOperations => ({
  overview: {
    async run({ folder }) {
      const [signals, links, excerpts] = await Promise.all([
        readSignals(folder),
        readLinks(folder),
        readExcerpts(folder),
      ])
      const parts = [
        ...links.map(({ service, url }) => `${service}: ${url}`),
        ...(signals ? [`Made with: ${signals.stack_signals.join(', ')}`] : []),
        ...excerpts.map(({ path, text }) => `${path}:\n${text}`),
      ]
      return { ok: true, out: outsideText('project', parts.join('\n\n')) }
    },
  },
})
