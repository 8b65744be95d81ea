import type Anthropic from '@anthropic-ai/sdk'
import { asObject } from '../../src/shared/util/json.ts'
import { cached, imageBlock, section, textBlock, untrusted } from '../model/blocks.ts'
import { explained } from './read-plan.ts'
import type { PlannerRequest } from './request.ts'

/** The blocks that are the same in every turn of an ask. */
export function askBlocks({
  ask,
  card,
  situation: { screen_text, ...situation },
}: PlannerRequest): Anthropic.TextBlockParam[] {
  return [
    ...(card ? [untrusted('user_card', card)] : []),
    untrusted('situation', situation),
    ...(screen_text ? [untrusted('screen_text', screen_text)] : []),
    section('ask', ask),
  ]
}

function attachedBlocks({ attached }: PlannerRequest): Anthropic.ContentBlockParam[] {
  if (!attached) return []
  const images = attached.images.map(({ media_type, data }) => imageBlock(media_type, data))
  return [untrusted('attached', attached.text), ...images]
}

/** The plan as the model wrote it: `then` is not part of its schema. */
function writtenPlan(plan: unknown): string {
  const { then: _then, ...written } = asObject(plan) ?? {}
  return JSON.stringify(written)
}

/** The ask so far as a conversation. What changes with each turn comes after the cached prefix. */
export function turnMessages(request: PlannerRequest): Anthropic.MessageParam[] {
  let latest: Anthropic.ContentBlockParam[] = [...attachedBlocks(request), ...askBlocks(request)]
  const messages: Anthropic.MessageParam[] = [{ role: 'user', content: latest }]
  for (const { plan, results, front, error } of request.log) {
    latest = []
    if (results.length > 0 || !error) latest.push(untrusted('results', { steps: results, front }))
    if (error) latest.push(section('refused', explained(error)))
    messages.push(
      { role: 'assistant', content: [textBlock(writtenPlan(plan))] },
      { role: 'user', content: latest },
    )
  }
  latest.push(cached(latest.pop() as Anthropic.TextBlockParam))

  const { frame_image: frame, pictures, msLeft } = request
  if (frame) latest.push(imageBlock(frame.media_type, frame.data))
  for (const { id, media_type, data } of pictures)
    latest.push(section('picture', id), imageBlock(media_type, data))
  if (msLeft !== undefined) latest.push(section('time_left', `${Math.floor(msLeft / 1000)} s`))
  return messages
}
