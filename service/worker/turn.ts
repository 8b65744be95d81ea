/*
 * Takes one turn of a background worker or of a crew's lead: it builds the prompt and tools, asks
 * the model, and returns the content with its success and cost. Connected tools and the earlier
 * calls to them are reworded for the model server, and the wording is turned back only in the
 * final reply. A connected tool that the server refuses is dropped and the request sent again. A
 * reply with a faulty call gets one repair, which builds on the request that was accepted, so a
 * dropped tool stays out.
 */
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
import { Refusal } from '../http/refusal.ts'
import { cached, textBlock } from '../model/blocks.ts'
import { type Model, type ModelRequest, openModel } from '../model/model.ts'
import { CREW_ANSWER_PROMPT, CREW_PLAN_PROMPT } from '../prompts/crew-lead.ts'
import { instructionsPrompt, workerPrompt } from '../prompts/worker.ts'
import { withCacheMark } from './cache-mark.ts'
import { type CollectedReply, collectReply } from './collect-reply.ts'
import { costOf } from './cost.ts'
import { fitTools } from './fit-tools.ts'
import { takeSuccess } from './success-line.ts'

const MAX_TOKENS = 16_000

type Turn = z.output<typeof WorkerTurnRequest>

const OWN_TOOLS = Object.entries(WORKER_TOOLS).map(([name, { description, input }]): Anthropic.Tool => {
  // The input side of the schema is what the model has to write: a member with a default may be
  // missing there.
  const { $schema: _dialect, ...schema } = z.toJSONSchema(input, { io: 'input' })
  return { name, description, input_schema: { ...schema, type: 'object' } }
})

/** In the table's order, so that the same set always gives the same cached prompt. */
function ownToolsOf({ tools, crew }: Turn): Anthropic.Tool[] {
  // A lead that plans gets this one tool, and the tools named in the request are ignored.
  if (crew?.role === 'lead_plan') return [crewPlanTool(crew.surfaces)]
  return OWN_TOOLS.filter(({ name }) => tools.includes(name))
}

function promptOf(turn: Turn): string {
  const role = turn.crew?.role
  if (role === 'lead_plan') return CREW_PLAN_PROMPT
  return role === 'lead_synthesis' ? CREW_ANSWER_PROMPT : workerPrompt(turn)
}

/**
 * Takes the place of the tool from a message that contains, for example, "tools.3.", which means
 * the fourth tool of the request.
 */
const REFUSED_TOOL = /\btools\.(\d+)\./

/** The server refuses the whole request for one tool, so that a connected service could stop every task. */
async function askWithoutRefusedTools(
  model: Model,
  request: ModelRequest & { tools: Anthropic.ToolUnion[] },
  log: (line: string) => void,
): Promise<{ reply: CollectedReply; request: ModelRequest }> {
  try {
    // The await must stay inside the try, since the refusal may surface only while the stream is
    // read.
    return { reply: await collectReply(model.stream(request)), request }
  } catch (error) {
    // Any other error gives -1, which finds no tool, so the error is thrown on.
    const index = Number(REFUSED_TOOL.exec(error instanceof Refusal ? error.message : '')?.[1] ?? -1)
    const refused = request.tools[index] as Anthropic.Tool | undefined
    // A worker's own tool is not dropped: its refusal ends the turn.
    if (!refused || isWorkerToolName(refused.name)) throw error
    log(`the tool "${refused.name}" is left out, because the model server refused it`)
    // Places shift after a removal, so the next refusal must be read against the shortened list.
    // Each round has one tool fewer, so the rounds come to an end.
    return askWithoutRefusedTools(model, { ...request, tools: request.tools.toSpliced(index, 1) }, log)
  }
}

/** Says what is wrong with a call that no tool could take, such as one that lacks a member. */
function faultOf(
  block: Anthropic.ContentBlockParam,
  { unreadable }: CollectedReply,
  tools: readonly Anthropic.Tool[],
): string | undefined {
  if (block.type !== 'tool_use') return undefined
  // Comes before the schema check, because an unreadable input was replaced by an empty object and
  // would be reported as lacking members.
  if (unreadable.includes(block.id)) return 'Its input is not valid JSON.'
  if (!tools.some(({ name }) => name === block.name)) return `There is no tool "${block.name}".`
  // Tools outside the worker table have no schema here, so their input passes unchecked.
  if (!isWorkerToolName(block.name)) return undefined
  const { error } = (WORKER_TOOLS[block.name as WorkerToolName].input as z.ZodType).safeParse(block.input)
  return error && z.prettifyError(error)
}

/** The refused calls with a reason for each, as the model expects it. */
function repairOf(reply: CollectedReply, tools: readonly Anthropic.Tool[]): Anthropic.MessageParam[] {
  const { content } = reply
  // The model server expects a result for every call of the message before, so calls without a
  // fault get one too.
  const results = content.flatMap((block) =>
    block.type === 'tool_use'
      ? [
          {
            type: 'tool_result' as const,
            tool_use_id: block.id,
            is_error: true,
            content: `${faultOf(block, reply, tools) ?? 'Not run, because another call was refused.'} Write your whole reply again, corrected.`,
          },
        ]
      : [],
  )
  // Blank text blocks are taken out, because the model server does not accept them in a request.
  return [
    { role: 'assistant', content: content.filter((block) => block.type !== 'text' || block.text.trim()) },
    { role: 'user', content: results },
  ]
}

/** Takes one turn of a background worker. A call that its tool could not read is asked for once more. */
export async function takeWorkerTurn(turn: Turn, call: Call, service: Service): Promise<Reply> {
  // The plan decides what all workers spend.
  const model = openModel(call, service, {
    tier: turn.crew?.role === 'lead_plan' ? 'best' : 'balanced',
    thinking: 'as needed',
  })
  const ownTools = ownToolsOf(turn)
  const connected = fitTools(turn.crew?.role === 'lead_plan' ? [] : (turn.connectorTools ?? []))
  const tools = [...ownTools, ...connected.tools]
  const instructions = instructionsPrompt(turn)
  // Prompt and instructions are separate blocks with a cache mark each, so a change in the
  // instructions leaves the cached prompt usable.
  const asked = {
    system: [promptOf(turn), ...(instructions ? [instructions] : [])].map((text) => cached(textBlock(text))),
    tools,
    // The model server validates the blocks.
    messages: withCacheMark(connected.forModel(turn.messages as Anthropic.MessageParam[])),
    max_tokens: MAX_TOKENS,
  }
  const { reply: first, request } = await askWithoutRefusedTools(model, asked, service.settings.log)
  // Holds one reply or two. The last one is returned, but all of them are paid for.
  const replies = [first]
  // The last call of a reply that was cut off is incomplete, and the worker writes it again.
  if (first.stopReason !== 'max_tokens' && first.content.some((block) => faultOf(block, first, tools))) {
    // The first reply still has the shown field names, as do the request's messages, so both can
    // be joined as they are.
    const messages = [...request.messages, ...repairOf(first, tools)]
    replies.push(await collectReply(model.stream({ ...request, messages })))
  }
  const { content, unreadable, stopReason } = replies.at(-1)!
  // There is no second repair. A reply that was cut off is let through, and its stop reason tells
  // the caller so.
  if (unreadable.length > 0 && stopReason !== 'max_tokens')
    throw new Refusal(502, 'invalid_reply', 'The model made a call that could not be read.')
  // Adds over the replies, so a repaired turn also counts its first try. The input tokens exclude
  // cached ones: 100 new, 2,000 written and 8,000 read make 10,100.
  const sum = (read: (reply: CollectedReply) => number) =>
    replies.reduce((total, reply) => total + read(reply), 0)
  // The real names return only here, after any repair, since the model knows nothing but the shown
  // ones.
  const told = takeSuccess(connected.forCaller(content))
  return json({
    content: told.content as unknown as WorkerTurnResponse['content'],
    ...(told.success && { success: told.success }),
    ...(told.left && { left: told.left }),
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
