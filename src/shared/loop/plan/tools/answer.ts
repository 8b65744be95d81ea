/*
 * Describes the tool with which a plan shows an answer: what target and text mean, and which
 * extras the input may carry. Smaller schemas for sections, cards and beats are built first and
 * combined in the input object, where every field is optional, so a plain answer needs only its
 * text. Limits such as "at most 6" stand in the descriptions and not in the schema, so changing
 * one means editing the wording.
 */
import { z } from 'zod'
import { notchEmbedSchema } from '../../../answers/embeds/schemas.ts'
import { answerVisualSchema } from '../../../answers/visuals/schemas.ts'
import { ANNOTATION_SHAPE_KINDS } from '../../../overlay/scene/types.ts'
import { EFFECTS } from '../vocabulary.ts'
import { plannerTool } from './planner-tool.ts'

/**
 * This rates the offered ask, not the answer step itself. `chips` and `next` share it, and its
 * values come from the same list that the parser checks a step's effect against.
 */
const effect = z.enum(EFFECTS).describe('what the ask would do if the user took it')

/**
 * Each part can be left out, so a section may be just a heading or just a visual.
 */
const section = z.object({
  heading: z.string().optional(),
  text: z.string().optional(),
  visual: answerVisualSchema.optional(),
})

/**
 * Kind, title and address are required. Price and rating are strings, so a rating is given as
 * "4.5" and the number 4.5 does not match.
 */
const card = z.object({
  kind: z.enum(['place', 'product', 'web']),
  title: z.string(),
  url: z.string(),
  subtitle: z.string().optional(),
  price: z.string().optional(),
  rating: z.string().optional(),
  badge: z.string().optional(),
  imageUrl: z.string().optional(),
  actionLabel: z.string().optional(),
})

/**
 * Coordinates are fractions of the front window, not pixels: `x: 0.5` is half its width whatever
 * its size.
 */
const point = z.object({ x: z.number(), y: z.number() })

/**
 * The outer `kind` selects one form of visual, and each form needs its own member: `text` for a
 * highlight, `at` for a point, `mark` for a shape. The `kind` inside `mark` is a separate choice,
 * of the shape to draw. `speechWithoutVisual` exists because a sentence such as "click this one"
 * makes no sense when nothing is drawn.
 */
const beat = z.object({
  speech: z.string().describe('one short spoken sentence'),
  speechWithoutVisual: z.string().optional().describe('said instead when the visual cannot be shown'),
  visual: z
    .union([
      z.object({ kind: z.literal('highlight'), text: z.string().describe("a control's visible label") }),
      z.object({ kind: z.literal('point'), at: point }),
      z.object({
        kind: z.literal('shape'),
        mark: z.object({
          kind: z.enum(ANNOTATION_SHAPE_KINDS),
          points: z.array(point).describe('a circle takes two opposite corners of its box'),
          label: z.string().optional(),
        }),
      }),
    ])
    .optional(),
})

/**
 * The limit of one answer is enforced by `parseWirePlan`, which refuses a plan with two as
 * `two_answers`. The target is a title here, not a handle. The descriptions carry rules that the
 * types cannot express, such as `beats` being spoken in place of the answer, and `copy_text`
 * replacing the whole answer on the clipboard.
 */
export const answer = plannerTool({
  description:
    'Shows an answer to the user and speaks its opening. A plan has at most one answer, and a later one takes its place. Write it only from what you know now: an answer that depends on a step which has not run yet belongs in the next turn.',
  target: 'a title of a few words. Without one the first words of the ask are shown',
  text: 'the answer. The first sentence answers the question by itself and sounds natural when spoken. Plain Markdown is allowed after it.',
  input: z.object({
    sections: z.array(section).optional().describe('at most 6, for an answer that needs structure'),
    cards: z
      .array(card)
      .optional()
      .describe('at most 6 results, each with an address that a step really returned'),
    embeds: z.array(notchEmbedSchema).optional().describe('at most 3 interactive cards'),
    links: z
      .array(z.object({ label: z.string(), url: z.string() }))
      .optional()
      .describe('at most 3 https sources'),
    definitions: z.array(z.object({ term: z.string(), definition: z.string() })).optional(),
    chips: z
      .array(z.object({ ask: z.string(), effect }))
      .optional()
      .describe('at most 4 short follow-up asks'),
    next: z
      .object({
        ask: z.string(),
        line: z.string().describe('the offer, which names what the ask does and ends in "?"'),
        effect,
      })
      .optional()
      .describe('one obvious next step to offer'),
    demo: z
      .boolean()
      .optional()
      .describe(
        'true when the user asked how to do something in an app or on a site: offers to show them the steps that you explain',
      ),
    advice: z
      .object({
        kind: z.enum(['optimal-setup', 'best-practice', 'open-question', 'decision']),
        insight: z.string().describe('one or two calm sentences, without "must" or "never"'),
        question: z.string().optional().describe('what the user should decide next'),
        tryAsk: z.string().optional().describe('an ask that follows it up'),
        tryLabel: z.string().optional().describe('that ask in two to four of its own words'),
      })
      .optional()
      .describe(
        'only for a question about software that the user builds or runs: what an experienced engineer would add to the answer, and it does not say yet',
      ),
    beats: z
      .array(beat)
      .optional()
      .describe(
        'only to explain something that you see in the front window: 2 to 8 steps, each drawn over the window and spoken in place of the answer. Points are fractions of that window, from 0 to 1; prefer a highlight where there is a label',
      ),
    copyTargets: z
      .array(
        z.object({
          kind: z.enum(['value', 'code', 'table', 'path', 'command']),
          label: z.string(),
          text: z.string(),
        }),
      )
      .optional()
      .describe('parts that get a copy button'),
    copy: z
      .boolean()
      .optional()
      .describe('put the answer on the clipboard; only when the user asked for that'),
    copy_text: z.string().optional().describe('put this text on the clipboard instead of the whole answer'),
    copy_label: z.string().optional(),
    partial: z.boolean().optional().describe('leave it out: it follows from `lacks`'),
  }),
  gated: false,
})
