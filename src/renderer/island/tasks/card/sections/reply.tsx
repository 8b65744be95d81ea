/*
 * Lets the user write to a task, as an answer when it waits for input and as a further instruction
 * otherwise. Buttons for ready answers and the text field both end in `controls.send`, so the task
 * gets plain text either way. The draft lives in `controls` and not here, so it outlasts this
 * component.
 */
import { signInChoices } from '../../../../../shared/speech/tasks/sign-in.ts'
import type { BackgroundTask } from '../../../../../shared/tasks/task.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { Composer } from '../../../controls/reply-field.tsx'
import { TerminalBlock } from '../../../visuals/code/terminal-block.tsx'
import kit from '../../../visuals/visuals.module.css'
import type { AgentControls } from '../use-task-controls.ts'

interface TaskReplyProps {
  task: BackgroundTask
  controls: AgentControls
}

/** The answers that the task's question offers. The user can always type another one. */
function choicesOf({ heldCommand, signIn }: BackgroundTask): { label: string; reply: string }[] {
  // A sign-in goes before a held command when a task has both. Its choices are sent word for word
  // as they are shown, whereas "Allow once" below sends "Yes".
  if (signIn) return signInChoices(signIn).map((choice) => ({ label: choice, reply: choice }))
  return heldCommand
    ? [
        { label: 'Allow once', reply: 'Yes' },
        { label: "Don't run it", reply: 'No' },
      ]
    : []
}

/** Answers the question of a task that waits, or gives a running one a further instruction. */
export function TaskReply({ task, controls }: TaskReplyProps) {
  const { busy, message, setMessage, send } = controls
  const isWaiting = task.status === 'waiting_for_input'
  // Stays empty unless the task waits, so a held command that is still on the task offers no
  // buttons then. The labels also serve as keys and must differ from each other.
  const choices = isWaiting ? choicesOf(task) : []
  // Doubles as the placeholder when there are no choices; with choices, the placeholder says that
  // other words are possible too.
  const label = isWaiting ? 'Answer' : 'Add an instruction'
  return (
    <>
      {isWaiting && task.heldCommand && <TerminalBlock command={task.heldCommand.command} label="Command" />}
      {choices.length > 0 && (
        <div className={kit.wrap}>
          {choices.map(({ label: choice, reply }, index) => (
            <Button
              key={choice}
              tone={index === 0 ? 'ink' : 'quiet'}
              disabled={busy}
              onClick={() => void send(reply)}
            >
              {choice}
            </Button>
          ))}
        </div>
      )}
      <Composer
        value={message}
        label={label}
        placeholder={choices.length > 0 ? 'Or answer in your own words' : label}
        busy={busy}
        onChange={setMessage}
        onSend={(text) => void send(text)}
      />
    </>
  )
}
