/*
 * Lists the project folders and adds one by its typed path. The list comes from a fetch; a
 * successful add empties the field and fetches the list again, while a failed one puts its message
 * under the form.
 */
import { type FormEvent, useState } from 'react'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { Input } from '../../../ui/kit/forms/input.tsx'
import text from '../../controls/text.module.css'
import { ProfileSection } from '../rows/section.tsx'
import { useFetched } from '../rows/use-fetched.ts'
import { ProjectTile } from './project-tile.tsx'
import styles from './workspaces.module.css'

/** The folders that Jarn knows as the user's projects. */
export function ProjectFolders() {
  const { getBackgroundProjects, addBackgroundProject } = window.jarnIsland
  // The first render already reads projects.length, so the fetch is given an empty list to start
  // from.
  const { value: projects, reload } = useFetched(getBackgroundProjects, [])
  const [typed, setTyped] = useState('')
  const [note, setNote] = useState('')

  async function add(event: FormEvent): Promise<void> {
    // Without this the browser would submit the form itself and load a page, losing the state.
    event.preventDefault()
    setNote('')
    try {
      // Spaces around a pasted path are cut off here; the field itself keeps them.
      await addBackgroundProject(typed.trim())
      // Reached only when the call did not throw, so a refused path stays in the field to be
      // corrected.
      setTyped('')
      reload()
    } catch (error) {
      // The message of an Error is shown as it stands; any other thrown value gets the general
      // line.
      setNote(error instanceof Error ? error.message : 'Could not add that folder.')
    }
  }

  return (
    <ProfileSection title="Project folders">
      <div className={styles.folders}>
        {projects.length > 0 ? (
          <ul>
            {projects.map((project) => (
              <li key={project.projectPath}>
                <ProjectTile {...project} />
                <span>{project.projectName}</span>
                <small className={text.oneLine} title={project.projectPath}>
                  {project.projectPath}
                </small>
              </li>
            ))}
          </ul>
        ) : (
          <p className={text.note}>Add the folder of a project, and Jarn can work on it in the background.</p>
        )}
        <form onSubmit={add}>
          <Input
            aria-label="Project folder"
            placeholder="/Users/you/project"
            spellCheck={false}
            value={typed}
            onValueChange={setTyped}
          />
          <Button small type="submit" disabled={!typed.trim()}>
            Add
          </Button>
        </form>
        <p className={text.note} data-tone="danger" role="status">
          {note}
        </p>
      </div>
    </ProfileSection>
  )
}
