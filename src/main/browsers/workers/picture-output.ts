import type { BrowserToolOutput } from './contract.ts'

/** Shows the model a picture of a page, and names its file. */
export const pictureOutput = (
  pageId: string,
  artifact: string,
  type: 'jpeg' | 'png',
  picture: Buffer,
): BrowserToolOutput => [
  { type: 'text', text: JSON.stringify({ pageId, artifact }) },
  {
    type: 'image',
    source: { type: 'base64', media_type: `image/${type}`, data: picture.toString('base64') },
  },
]
