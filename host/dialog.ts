import { spawn } from 'node:child_process'
import type { MessageBoxOptions, SaveDialogOptions } from 'electron'
import { offered } from './not-offered'
import { underTest } from './test-record'

/** What the next dialogs answer in a test: a button's index, paths, or nothing for a cancelled one. */
export const answers: (number | string[] | null)[] = []

type MaybeWithWindow<Options> = [Options] | [window: unknown, options: Options]

/** Asks with the desktop's own dialog program; gives nothing when the user cancels. */
async function ask(args: string[]) {
  if (underTest) {
    const answer = answers.shift()
    return Array.isArray(answer) ? answer : undefined
  }
  return new Promise<string[] | undefined>((resolve, reject) => {
    const child = spawn('zenity', args, { stdio: ['ignore', 'pipe', 'ignore'] })
    let output = ''
    child.stdout.setEncoding('utf8').on('data', text => {
      output += text
    })
    child.once('error', () =>
      reject(new Error('not offered by the host layer: dialog without the program zenity')),
    )
    child.once('close', code => resolve(code === 0 ? output.trimEnd().split('\n') : undefined))
  })
}

function title(options: { title?: string }) {
  return options.title ? [`--title=${options.title}`] : []
}

export const dialog = offered('dialog', {
  async showSaveDialog(...args: MaybeWithWindow<SaveDialogOptions>) {
    const options = args.at(-1) as SaveDialogOptions
    const file = options.defaultPath ? [`--filename=${options.defaultPath}`] : []
    const paths = await ask(['--file-selection', '--save', ...title(options), ...file])
    return { canceled: !paths, filePath: paths?.[0] ?? '' }
  },

  async showMessageBox(...args: MaybeWithWindow<MessageBoxOptions>) {
    const { message, buttons = ['OK'], cancelId = 0 } = args.at(-1) as MessageBoxOptions
    if (underTest) {
      const answer = answers.shift()
      return { response: typeof answer === 'number' ? answer : cancelId, checkboxChecked: false }
    }
    const choices = buttons.map(button => `--extra-button=${button}`)
    const chosen = await ask(['--question', '--switch', `--text=${message}`, ...choices])
    const response = buttons.indexOf(chosen?.[0] ?? '')
    return { response: response < 0 ? cancelId : response, checkboxChecked: false }
  },
})
