import { useMemo } from 'react'
import { showTree } from '../../../shared/answers/show/parse-show.ts'
import { Boundary } from '../visuals/boundary.tsx'
import { Node } from './node.tsx'
import styles from './show.module.css'

/** Draws a show program, or nothing when it does not parse or fails to draw. */
export function ShowUi({ program }: { program: string }) {
  // The same element for the same text, so that an update of the island does not draw the sketches again.
  return useMemo(() => {
    const tree = showTree(program)
    if (!tree) return null
    return (
      <Boundary key={program} name="show-ui" input={program}>
        <div className={styles.show} data-slot="show-ui">
          <Node n={tree} />
        </div>
      </Boundary>
    )
  }, [program])
}
