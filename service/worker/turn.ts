import type Anthropic from '@anthropic-ai/sdk'
import { z } from 'zod'
import type { WorkerTurnRequest, WorkerTurnResponse } from '../../src/shared/backend/protocol/worker-turn.ts'
import { crewPlanTool } from '../../src/shared/crews/plan-tool.ts'
import {
  isWorkerToolName,
  WORKER_TOOLS,
  type WorkerToolName,
} from '../../src/shared/tasks/worker-tools/table.ts'
import { type Call, json, type Reply, type Service } from '../http/endpoint.ts'
import { cached, textBlock } from '../model/blocks.ts'
import { type ModelRequest, openModel } from '../model/model.ts'
import { CREW_ANSWER_PROMPT, CREW_PLAN_PROMPT } from '../prompts/crew-lead.ts'
import { instructionsPrompt, workerPrompt } from '../prompts/worker.ts'
import { withCacheMark } from './cache-mark.ts'
import { type CollectedReply, collectReply } from './collect-reply.ts'
import { costOf } from './cost.ts'

const MAX_TOKENS = 16_000

type Turn = z.output<typeof WorkerTurnRequest>

const OWN_TOOLS = Object.entries(WORKER_TOOLS).map(([name, { description, input }]): Anthropic.Tool => {
  const { $schema: _dialect, ...schema } = z.toJSONSchema(input, { io: 'input' })
  return { name, description, input_schema: { ...schema, type: 'object' } }
})

/** In the table's order, so that the same set always gives the same cached prompt. */
function toolsOf({ tools, connectorTools = [], crew }: Turn): Anthropic.Tool[] {
  if (crew?.role === 'lead_plan') return [crewPlanTool(crew.surfaces)]
  return [...OWN_TOOLS.filter(({ name }) => tools.includes(name)), ...connectorTools]
}

function promptOf(turn: Turn): string {
  const role = turn.crew?.role
  if (role === 'lead_plan') return CREW_PLAN_PROMPT
  return role === 'lead_synthesis' ? CREW_ANSWER_PROMPT : workerPrompt(turn)
}

/** Says what is wrong with a call that no tool could take, such as one that lacks a member. */
function faultOf(block: Anthropic.ContentBlockParam, tools: readonly Anthropic.Tool[]): string | undefined {
  if (block.type !== 'tool_use') return undefined
  if (!tools.some(({ name }) => name === block.name)) return `There is no tool "${block.name}".`
  if (!isWorkerToolName(block.name)) return undefined
  const { error } = (WORKER_TOOLS[block.name as WorkerToolName].input as z.ZodType).safeParse(block.input)
  return error && z.prettifyError(error)
}

/** The refused calls with a reason for each, as the model expects it. */
function repairOf({ content }: CollectedReply, tools: readonly Anthropic.Tool[]): Anthropic.MessageParam[] {
  const results = content.flatMap((block) =>
    block.type === 'tool_use'
      ? [
          {
            type: 'tool_result' as const,
            tool_use_id: block.id,
            is_error: true,
            content: `${faultOf(block, tools) ?? 'Not run, because another call was refused.'} Write your whole reply again, corrected.`,
          },
        ]
      : [],
  )
  return [
    { role: 'assistant', content: content.filter((block) => block.type !== 'text' || block.text.trim()) },
    { role: 'user', content: results },
  ]
}

/** Takes one turn of a background worker. A call that its tool could not read is asked for once more. */
export async function takeWorkerTurn(turn: Turn, call: Call, service: Service): Promise<Reply> {
  // The plan decides what all workers spend.
  const model = openModel(call, service, { tier: turn.crew?.role === 'lead_plan' ? 'best' : 'balanced' })
  const tools = toolsOf(turn)
  const instructions = instructionsPrompt(turn)
  const request: ModelRequest = {
    system: [promptOf(turn), ...(instructions ? [instructions] : [])].map((text) => cached(textBlock(text))),
    tools,
    // The model server validates the blocks.
    messages: withCacheMark(turn.messages as Anthropic.MessageParam[]),
    max_tokens: MAX_TOKENS,
  }
  const replies = [await collectReply(model.stream(request))]
  const [first] = replies as [CollectedReply]
  // The last call of a reply that was cut off is incomplete, and the worker writes it again.
  if (first.stopReason !== 'max_tokens' && first.content.some((block) => faultOf(block, tools))) {
    const messages = [...request.messages, ...repairOf(first, tools)]
    replies.push(await collectReply(model.stream({ ...request, messages })))
  }
  const { content, stopReason } = replies.at(-1)!
  const sum = (read: (reply: CollectedReply) => number) =>
    replies.reduce((total, reply) => total + read(reply), 0)
  return json({
    content: content as unknown as WorkerTurnResponse['content'],
    stopReason,
    model: model.name,
    usage: {
      inputTokens: sum(
        ({ counts }) =>
          counts.input_tokens +
          (counts.cache_creation_input_tokens ?? 0) +
          (counts.cache_read_input_tokens ?? 0),
      ),
      outputTokens: sum(({ counts }) => counts.output_tokens),
      costUsd: sum(({ counts }) => costOf(counts)),
    },
  } satisfies WorkerTurnResponse)
}
