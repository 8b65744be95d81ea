/*
 * Tells the planner how to hand work to background workers and how to set up later or repeated
 * runs. It is plain data: `plannerTool` returns the object unchanged, `PLANNER_TOOLS` lists it,
 * and its sentences go into the prompt, so rewording one can change which plans get written. Two
 * kinds of work share the entry. A worker's files go from `task` or `parallel` into a private
 * copy, are shown by `changes`, enter the project with `apply` and leave it with `undo`. Jobs are
 * written by `recurring` and altered by `job`. The step's `action` decides which of the optional
 * `input` members matter.
 */
import { z } from 'zod'
import { JOB_CHANGES } from '../../../daily/scheduled-job.ts'
import { plannerTool } from './planner-tool.ts'

/**
 * `input` is one flat object for all actions, so each member is optional and only its description
 * ties it to an action: `moves` together with `task` still fits the schema. The values of `does`
 * come from `JOB_CHANGES`, which keeps this entry in step with the job code. `leastEffect` is a
 * floor, not a fixed label: an `apply` step that the planner marks "read" is raised to "change",
 * while `status` has no floor and keeps its label. With `gated` false the action gate does not
 * judge these changes. Keep `add` and `task` distinct, because a new task does not know of
 * unapplied work.
 */
export const delegate = plannerTool({
  description:
    "Starts background work and returns at once; the user is told when it ends, and can follow, answer and stop it meanwhile. A worker reads and changes files in a private copy of a project, runs commands, looks at the user's other machines over ssh and reads the web. It sees neither the screen nor this conversation. For work that takes minutes, such as a fix or a change in a project or deep research, and when the user asks for the background. New software (a site, an app, a game) is made with the user's own tool, which `ai_env` names, unless they ask for the background.",
  target:
    'only for stop, and for an add that answers a question: the title of the work, or words of it such as "readme". For job, and for recurring with `moves`: the whole name of the job',
  text: 'a complete brief: the goal in its first sentence, then the limits and the form of the result',
  actions: {
    task: { description: 'one worker does it; the usual choice' },
    add: {
      description:
        'tells the worker that is busy with a project, or whose changes are not applied yet, what the user wants otherwise or besides ("make it blue instead", "not like that, the old one was faster"), with its `cwd`. A new task would not know of that work and would undo it. Once the changes are applied, a new task is right. It also gives a worker that waits for an answer of the user what they have just said, as with "pdf" after "Should it be a PDF or a CSV file?"',
    },
    apply: {
      description:
        'puts the finished changes of a worker into the user\'s own project, when the user says so ("put it in", "apply it"). Until then they are only in the worker\'s copy',
      leastEffect: 'change',
    },
    undo: {
      description:
        'takes the applied changes of a worker out of the project again ("undo that", after an `apply`). The user\'s later edits stay. Never use git for this',
      leastEffect: 'change',
    },
    changes: {
      description: 'returns what the latest finished work changed in the files, also before it is applied',
    },
    parallel: {
      description:
        'several workers share it, for a project whose work falls into parts, when the user asks for several',
    },
    status: {
      description:
        'returns how far each worker and task is, and how those of the last hour ended. It needs no text',
    },
    stop: {
      description: 'ends one worker or task; the others go on. It needs no text',
      leastEffect: 'change',
    },
    recurring: {
      description:
        'a later or repeated run, when the user names a time, a period or files that arrive. Write text as "in 5 minutes, <task>", "at 3pm, <task>", "every weekday at 9am, <task>" or "when a PDF lands in Downloads, <task>", and nothing else. Other periods, such as every month, are not kept: say so. No run touches the screen, controls an app, the sound or a setting, or pauses the music, even where you can do so now. Only connected services read mail, send messages and play songs in it, so "open Gmail and summarize unread" can be a job. What no run can do becomes a reminder: "at 5pm, remind me to close Slack". Keep the "if" or "once" of the user in the task, because a run says nothing while it is not so: "every hour, tell me once the tent is back". Other timers, reminders and appointments are not for this',
    },
    job: {
      description:
        'changes a job that `saved` lists, as `input.does` says, when the user says so ("keep it", "delete this routine"). It needs no text. For a new time or another task, write the job again with recurring and `moves`',
      leastEffect: 'change',
    },
  },
  input: z.object({
    cwd: z.string().optional().describe("the project's folder or name, for work on a project"),
    sources: z
      .array(z.string())
      .optional()
      .describe(
        'what the user wants read for it outside that project: paths of files and folders, web addresses, tab handles',
      ),
    deliver: z
      .string()
      .optional()
      .describe(
        'the app or connected service in which the user wants the result, such as "Notes"; without it, the result is on the card',
      ),
    moves: z
      .boolean()
      .optional()
      .describe(
        'only for recurring: true gives the job that `target` names this time and task in place of its own, as for "rather at 9" and "tell me the news there, too". Otherwise there are two. Write the whole new task, with all that stays of the one in `saved`. The job stays on if the user has kept it. A reminder that is in Reminders is no job: only the user can change it',
      ),
    does: z
      .enum(JOB_CHANGES)
      .optional()
      .describe('only for job: "keep" lets it run by itself after its trial run'),
    known: z
      .string()
      .optional()
      .describe('what you have read that the worker needs, such as an error message, as it was written'),
  }),
  gated: false,
})
