/*
 * Parses an agent's closing text into blocks and artifacts, and draws the blocks first, then the
 * files, then the web pages as links. Parsing is repeated only when the text changes.
 */
import { useMemo } from 'react'
import { parseSessionResult } from '../../../shared/answers/results/session-result.ts'
import { EvidenceLink } from '../visuals/evidence-link.tsx'
import { FileHits } from './file-hits.tsx'
import { Inline } from './inline.tsx'
import { ResultBlocks } from './result-blocks.tsx'

/** What a coding agent reported at the end, with the files and pages that it points to. */
export function SessionResult({ text }: { text: string }) {
  const { blocks, artifacts } = useMemo(() => parseSessionResult(text), [text])
  // The list may be empty, since FileHits then draws nothing. Web artifacts are left for the links
  // below it.
  const files = artifacts.filter(({ kind }) => kind === 'file')
  return (
    <>
      <ResultBlocks blocks={blocks} inline={(line) => <Inline text={line} />} />
      <FileHits files={files.map(({ title, target }) => ({ path: target, name: title }))} />
      {artifacts.map(
        ({ kind, title, target }) =>
          kind === 'web' && (
            <p key={target}>
              <EvidenceLink url={target}>{title}</EvidenceLink>
            </p>
          ),
      )}
    </>
  )
}
