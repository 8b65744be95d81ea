/** Writes a model request as files that a person can read. */
import { createHash } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Block, flatten } from '../model/request.ts'
import type { SeenRequest } from '../model/server.ts'

/** Instructions and pictures repeat, so each is stored once in `sharedFolder`, under its hash. */
export function requestText({ kind, system, body }: SeenRequest, sharedFolder: string): string {
  function store(name: string, content: string | Buffer): string {
    // Equal content gets an equal name, so storing it again rewrites the same bytes. Eight hex
    // digits of the hash are enough to tell the files apart by eye.
    const hash = createHash('sha256').update(content).digest('hex').slice(0, 8)
    const path = join(sharedFolder, `${hash}-${name}`)
    mkdirSync(sharedFolder, { recursive: true })
    writeFileSync(path, content)
    return path
  }

  function blockText(block: Block): string {
    if (block.type === 'text') return String(block.text)
    if (block.type === 'tool_use') return `[call ${block.name} ${JSON.stringify(block.input)}]`
    // Of a tool result only a marker is written here, which says whether the tool failed.
    if (block.type === 'tool_result') return block.is_error ? '[tool error]' : '[tool result]'
    if (block.type !== 'image') return JSON.stringify(block)
    const { data, media_type } = block.source as { data: string; media_type: string }
    // The subtype becomes the file extension: "image/png" is stored as the hash followed by
    // "-picture.png".
    return `[picture ${store(`picture.${media_type.split('/')[1]}`, Buffer.from(data, 'base64'))}]`
  }

  const schema = body.output_config?.format?.schema
  // The schema and the tools are part of the stored text, so a change in either gives the file
  // another hash, even when the system text is the same. A request without them gets no empty
  // headings.
  const instructions = [
    system,
    ...(schema ? ['# Output schema', JSON.stringify(schema)] : []),
    ...(body.tools.length > 0 ? ['# Tools', ...body.tools.map((tool) => JSON.stringify(tool))] : []),
  ]
  return [
    `[instructions ${store(`${kind}.txt`, instructions.join('\n\n'))}]`,
    ...body.messages.flatMap(({ role, content }) => [`## ${role}`, ...flatten(content).map(blockText)]),
  ].join('\n')
}
