/*
 * Turns a saved screenshot into an image block that is small enough for the model. A PNG within
 * the limit goes out unchanged. A larger one is converted to a JPEG file beside it, and a failed
 * conversion or a JPEG that is still too long gives null.
 */
import { readFile } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { ToolOutputBlock } from '../contract/worker-tool.ts'

/**
 * Counts base64 characters, not bytes: 3,000,000 characters hold about 2,250,000 bytes of picture.
 */
const MODEL_SCREENSHOT_MAX_BASE64 = 3_000_000
const MODEL_SCREENSHOT_MAX_EDGE = 1568
const CONVERT_TIMEOUT_MS = 20_000

const imageBlock = (media_type: string, data: string): ToolOutputBlock => ({
  type: 'image',
  source: { type: 'base64', media_type, data },
})

/** Returns the saved PNG file in a form that the model takes, or null when it is too large for that. */
export async function screenshotForModel(
  os: Pick<OperatingSystem, 'run'>,
  file: string,
  png: string,
): Promise<ToolOutputBlock | null> {
  if (png.length <= MODEL_SCREENSHOT_MAX_BASE64) return imageBlock('image/png', png)
  const smaller = file.replace(/\.png$/i, '.model.jpg')
  const form = ['-s', 'format', 'jpeg', '-s', 'formatOptions', '70']
  const args = [...form, '-Z', String(MODEL_SCREENSHOT_MAX_EDGE), file, '--out', smaller]
  try {
    await os.run('/usr/bin/sips', args, { timeoutMs: CONVERT_TIMEOUT_MS })
    // A conversion that leaves no file makes this read throw, which also ends in null.
    const jpeg = await readFile(smaller, 'base64')
    return jpeg.length <= MODEL_SCREENSHOT_MAX_BASE64 ? imageBlock('image/jpeg', jpeg) : null
  } catch {
    return null
  }
}
