/** Builds the content blocks of a model request. */
import type Anthropic from '@anthropic-ai/sdk'
import { FrameMediaType } from '../../src/shared/backend/protocol/computer-turn.ts'
import { Refusal } from '../http/refusal.ts'

export const textBlock = (text: string): Anthropic.TextBlockParam => ({ type: 'text', text })

/** Marks the end of a prefix that the model server may cache. */
export const cached = <Block extends object>(block: Block) => ({
  ...block,
  cache_control: { type: 'ephemeral' as const },
})

// JSON keeps the value on one line, and "<\/" is valid JSON, so no content can close its own fence.
const oneLineJson = (value: unknown) => JSON.stringify(value).replaceAll('</', '<\\/')

/** A value that the user or the application wrote. */
export const section = (name: string, value: unknown) =>
  textBlock(`<${name}>\n${oneLineJson(value)}\n</${name}>`)

/** A value that may hold text from screens, pages, files or other people. */
export const untrusted = (name: string, value: unknown) =>
  textBlock(`<${name} untrusted="true">\n${oneLineJson(value)}\n</${name}>`)

export const imageBlock = (mediaType: FrameMediaType, data: string): Anthropic.ImageBlockParam => ({
  type: 'image',
  source: { type: 'base64', media_type: mediaType, data },
})

/** Takes a data address, or the plain Base64 of a JPEG. */
export function imageFromAddress(picture: string): Anthropic.ImageBlockParam {
  const [prefix = '', given = 'image/jpeg'] = /^data:([^;,]*);base64,/.exec(picture) ?? []
  const mediaType = FrameMediaType.safeParse(given).data
  if (!mediaType) throw new Refusal(400, 'bad_picture', 'A picture must be a JPEG, PNG or WebP image.')
  return imageBlock(mediaType, picture.slice(prefix.length))
}
