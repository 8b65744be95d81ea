/*
 * Describes, as plain data, what can be done in a set of applications and which keys, typed text
 * or link does it. The small builders below turn a description and a chord into a verb with one
 * rung on the `keys` channel, and the exported list calls them while the module loads. Nothing
 * here presses a key or opens a link. Words in braces, such as `{command}` or `{from}`, stay in
 * the data as they are, to be filled in by whoever carries out the verb. Each verb starts as
 * `unverified`, and its `effect` tells whether it changes something or only reads.
 */
import type { JsonObject } from '../../../shared/util/json.ts'
import type { SkillCard, SkillVerb } from './skill-card.ts'

// Each key and command is one that the application's maker documents, for the English version. Chords are written
// as on a Mac, and are the same on Windows with Control for Command. `apps` also has the names of Windows processes.

const keys = (does: string, actions: JsonObject[]): SkillVerb => ({
  does,
  effect: 'change',
  status: 'unverified',
  rungs: [{ channel: 'keys', do: actions }],
})

/**
 * Covers the common case of a single chord. `press('drops the selection', 'cmd+d')` gives one rung
 * whose `do` list is `[{ key: 'cmd+d' }]`, with the effect `change` that `keys` sets. The chord is
 * one string with its parts joined by plus signs, not a sequence: two chords in a row need two
 * actions, and so a direct call of `keys`. Use this builder whenever it is unclear whether a chord
 * alters something, as `change` is the more careful label.
 */
const press = (does: string, key: string): SkillVerb => keys(does, [{ key }])
/**
 * For chords that only show something. The spread has to come first: `press` already sets `effect`
 * to `change`, and the later field wins, so with the order turned round the verb would still claim
 * to change the document. `view('shows the photos as thumbnails', 'g')` thus differs from the same
 * call of `press` in its effect alone. Opening a search or fitting the model into the window
 * belongs here; a chord that opens an import dialog is entered with `press` in the cards below.
 */
const view = (does: string, key: string): SkillVerb => ({ ...press(does, key), effect: 'read' })

/** Leaves the choice among what is found to the next step. */
const find = (key: string): SkillVerb => ({
  ...keys('searches the commands by name; Return runs the marked one', [{ key }, { type: '{command}' }]),
  effect: 'read',
})

/** Types lines into an application's command line, each followed by Return. */
const enter = (does: string, ...lines: readonly string[]): SkillVerb =>
  keys(
    does,
    lines.flatMap((line) => [...(line ? [{ type: line }] : []), { key: 'return' }]),
  )

/**
 * Shared by the cards that have verbs on a bare letter, such as `g` for the grid in Lightroom or
 * `i` for the start point in Premiere. There the same key means a command or a character depending
 * on the focus, so a verb carried out at the wrong moment would write into the user's text. Add it
 * to a card as soon as one of its verbs uses a letter without a modifier; function keys and chords
 * with Command don't call for it.
 */
const SINGLE_KEYS = 'Its single keys type a letter while a text field has the focus.'
/**
 * For the applications that take back a step with the usual chord. It isn't a default that cards
 * inherit: a card without an `undo` verb offers none. Two cards differ and spell theirs out.
 * Blender has `ctrl+z`, since its chords here use Control even on a Mac, and AutoCAD types `U` and
 * Return into its command line. Check which of these applies before using the constant in a new
 * card.
 */
const UNDO = 'cmd+z'

/**
 * A placeholder in a verb should be explained in the card's `params` or `notes`, as `{team}` and
 * `{id}` are for Slack. Chords are only valid within their card: `cmd+d` drops the selection in
 * Photoshop but adds a transition in Premiere. Command lines depend on the number and order of
 * their entries. `draw_line` passes LINE, two points and an empty line, which makes seven actions:
 * three texts, each with its Return, and a last Return alone that ends the command. `draw_circle`
 * needs no such ending, because the radius completes it, and so has six.
 */
export const BUNDLED_CARDS: readonly SkillCard[] = [
  {
    id: 'slack',
    app: 'Slack',
    bundles: ['com.tinyspeck.slackmacgap'],
    link_schemes: ['slack'],
    params: { team: 'id of a workspace; without it, the one that the user chose last' },
    notes: ['Jarn knows the ids of the workspace and of the user.'],
    verbs: {
      open_self_dm: {
        does: "opens the user's conversation with themselves, for a note or reminder to themselves",
        effect: 'read',
        status: 'unverified',
        rungs: [{ channel: 'link', url: 'slack://user?team={team}&id={user}' }],
      },
    },
  },
  {
    id: 'photoshop',
    app: 'Photoshop',
    apps: ['Adobe Photoshop'],
    bundles: ['com.adobe.Photoshop'],
    verbs: {
      duplicate_layer: press('copies the selection or the layer to a new layer', 'cmd+j'),
      cut_to_layer: press('cuts the selection out into a new layer', 'cmd+shift+j'),
      transform: press('shows the handles that scale, rotate and move the object', 'cmd+t'),
      fill_selection: press('opens the Fill dialog', 'shift+f5'),
      invert_selection: press('turns the selection inside out', 'shift+f7'),
      feather_selection: press('opens the dialog that softens the edge of the selection', 'shift+f6'),
      deselect: press('drops the selection', 'cmd+d'),
      actual_pixels: view('shows the picture at its real pixels', 'cmd+1'),
      undo: press('takes back the last command', UNDO),
    },
  },
  {
    id: 'illustrator',
    app: 'Illustrator',
    apps: ['Adobe Illustrator'],
    bundles: ['com.adobe.illustrator'],
    verbs: {
      group: press('groups the selected artwork', 'cmd+g'),
      clipping_mask: press('shows the selected artwork only inside its topmost shape', 'cmd+7'),
      compound_path: press('lets the selected paths cut holes in each other', 'cmd+8'),
      outline_text: press('turns the selected text into shapes', 'cmd+shift+o'),
      join_paths: press('joins the selected open paths', 'cmd+j'),
      bring_forward: press('moves the selection one step to the front', 'cmd+]'),
      lock_selection: press('locks the selected artwork', 'cmd+2'),
      undo: press('takes back the last step', UNDO),
    },
  },
  {
    id: 'lightroom',
    app: 'Lightroom Classic',
    apps: ['Adobe Lightroom Classic'],
    bundles: ['com.adobe.LightroomClassicCC7'],
    hazards: [SINGLE_KEYS],
    verbs: {
      import_photos: press('opens the import window', 'cmd+shift+i'),
      export_photos: press('opens the export of the selected photos', 'cmd+shift+e'),
      edit_in_photoshop: press('opens the photo in Photoshop', 'cmd+e'),
      show_grid: view('shows the photos as thumbnails', 'g'),
      develop: view('opens the module for editing', 'd'),
      flag_pick: press('marks the photo as chosen', 'p'),
      flag_reject: press('marks the photo as rejected', 'x'),
      auto_tone: press('lets the program set the tones', 'cmd+u'),
      copy_edits: press('copies the edits of the photo', 'cmd+shift+c'),
      paste_edits: press('puts the copied edits on the selected photos', 'cmd+shift+v'),
      virtual_copy: press('makes a second version of the photo without a second file', "cmd+'"),
    },
  },
  {
    id: 'premiere',
    app: 'Premiere Pro',
    apps: ['Adobe Premiere Pro'],
    bundles: ['com.adobe.PremierePro'],
    hazards: [SINGLE_KEYS],
    verbs: {
      import_media: press('opens the dialog that brings media into the project', 'cmd+i'),
      export_media: press('opens the export settings', 'cmd+m'),
      cut_at_playhead: press('cuts the clip at the playhead', 'cmd+k'),
      video_transition: press('adds the default video transition', 'cmd+d'),
      audio_transition: press('adds the default audio transition', 'cmd+shift+d'),
      clip_speed: press('opens the speed and length of the clip', 'cmd+r'),
      mark_in: press('sets the start point', 'i'),
      mark_out: press('sets the end point', 'o'),
      add_marker: press('sets a marker at the playhead', 'm'),
      add_title: press('adds a text layer to the picture', 'cmd+t'),
      undo: press('takes back the last step', UNDO),
    },
  },
  {
    id: 'aftereffects',
    app: 'After Effects',
    apps: ['Adobe After Effects', 'AfterFX'],
    bundles: ['com.adobe.AfterEffects'],
    verbs: {
      new_composition: press('opens the dialog for a new composition', 'cmd+n'),
      composition_settings: press('opens the size, frame rate and length of the composition', 'cmd+k'),
      new_solid: press('opens the dialog for a layer of one colour', 'cmd+y'),
      adjustment_layer: press('adds a layer whose effects act on all below', 'cmd+alt+y'),
      precompose: press('puts the selected layers into a composition of their own', 'cmd+shift+c'),
      split_layer: press('cuts the selected layers at the current time', 'cmd+shift+d'),
      easy_ease: press('softens the movement at the selected keyframes', 'f9'),
      fit_to_composition: press('scales the layer to fill the composition', 'cmd+alt+f'),
      undo: press('takes back the last step', UNDO),
    },
  },
  {
    id: 'blender',
    app: 'Blender',
    bundles: ['org.blenderfoundation.blender'],
    params: { command: "the command's name in English, such as Shade Smooth" },
    hazards: ['A key acts in the editor under the pointer, so point at the 3D view first.', SINGLE_KEYS],
    verbs: {
      find_command: find('f3'),
      render_image: press('renders the current frame', 'f12'),
      add_object: press('opens the menu that adds a mesh, light, camera or text', 'shift+a'),
      duplicate: press('copies the selected objects; a click or Return puts them down', 'shift+d'),
      join_objects: press('makes one object of the selected ones', 'ctrl+j'),
      insert_keyframe: {
        ...press('fixes values at the current frame', 'i'),
        requires: 'Object Mode, as the key insets faces in Edit Mode',
      },
      undo: press('takes back the last step', 'ctrl+z'),
    },
  },
  {
    id: 'fusion',
    app: 'Fusion',
    apps: ['Autodesk Fusion', 'Fusion 360', 'Fusion360'],
    bundles: ['com.autodesk.fusion'],
    params: { command: "the command's name, such as Extrude" },
    hazards: [SINGLE_KEYS],
    verbs: {
      find_command: find('s'),
      measure: view('shows distance, angle or area of what is picked next', 'i'),
      fit_view: view('shows the whole model', 'f6'),
    },
  },
  {
    id: 'autocad',
    app: 'AutoCAD',
    apps: ['Autodesk AutoCAD', 'AutoCAD LT', 'acad'],
    bundles: ['com.autodesk.AutoCAD'],
    params: {
      from: 'a point as X,Y',
      to: 'a point as X,Y',
      center: 'a point as X,Y',
      radius: 'a length in drawing units',
    },
    notes: ['Commands are typed while nothing else runs; Esc ends a running one.'],
    verbs: {
      draw_line: enter('draws a straight line', 'LINE', '{from}', '{to}', ''),
      draw_circle: enter('draws a circle', 'CIRCLE', '{center}', '{radius}'),
      save: enter('saves the drawing', 'QSAVE'),
      export_pdf: enter('opens the dialog that writes the drawing as PDF', 'EXPORTPDF'),
      undo: enter('takes back the last step', 'U'),
    },
  },
  {
    id: 'sketchup',
    app: 'SketchUp',
    apps: ['SketchUp Pro'],
    bundles: ['com.sketchup.SketchUp'],
    hazards: [SINGLE_KEYS],
    verbs: {
      search_commands: view('opens the search for tools and commands', 'shift+s'),
      show_all: view('shows the whole model', 'shift+z'),
      make_component: press('opens the dialog that makes a component of the selection', 'g'),
      push_pull: press('takes the tool that pulls a face into a body', 'p'),
      tape_measure: press('takes the tool that measures', 't'),
      save: press('saves the model', 'cmd+s'),
      undo: press('takes back the last step', UNDO),
    },
  },
  {
    id: 'matlab',
    app: 'MATLAB',
    bundles: ['com.mathworks.matlab'],
    verbs: {
      run_file: press('runs the open file, or goes on after a pause', 'f5'),
      toggle_breakpoint: press('sets or clears a breakpoint at the line', 'f12'),
      step: press('runs the next line while debugging', 'f10'),
      step_in: press('goes into the called function', 'f11'),
      stop: press('ends the run or the debugging', 'shift+f5'),
    },
  },
  {
    id: 'rstudio',
    app: 'RStudio',
    bundles: ['com.rstudio.desktop', 'org.rstudio.RStudio'],
    params: { command: 'words of the command, such as "new script"' },
    verbs: {
      find_command: find('cmd+shift+p'),
      run_line: press('runs the line or the selection in the console', 'cmd+return'),
      run_all: press('runs the whole document', 'cmd+alt+r'),
      run_chunk: press('runs the code chunk at the cursor', 'cmd+alt+c'),
      knit: press('turns the R Markdown document into its output format', 'cmd+shift+k'),
      restart_r: press('starts a fresh R session, which loses the unsaved variables', 'cmd+shift+f10'),
      new_script: press('opens a new R script', 'cmd+shift+n'),
    },
  },
  {
    id: 'stata',
    app: 'Stata',
    apps: ['StataMP', 'StataSE', 'StataBE'],
    bundles: ['com.stata.stata'],
    params: {
      variables: 'names of variables, with blanks between them',
      outcome: 'the explained variable',
    },
    verbs: {
      describe: enter('lists the variables with their types and labels', 'describe'),
      summarize: enter('shows count, mean, deviation, lowest and highest value', 'summarize {variables}'),
      tabulate: enter('counts how often each value occurs', 'tabulate {variables}'),
      correlate: enter('shows the correlations between variables', 'correlate {variables}'),
      regress: enter('fits a linear regression', 'regress {outcome} {variables}'),
    },
  },
]
