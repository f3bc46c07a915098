import { parentPort } from 'node:worker_threads'
import { clearAway } from './clear-away'
import { UnreadablePhoto } from './photo'
import { createTasks, type Tasks } from './tasks'

export type Question = { [K in keyof Tasks]: { task: K; given: Parameters<Tasks[K]>[0] } }[keyof Tasks]
export type Answer = { result: unknown } | { failure: string; unreadable: boolean }

const tasks = createTasks()

async function answer({ task, given }: Question): Promise<Answer> {
  try {
    return { result: await (tasks[task] as (given: unknown) => unknown)(given) }
  } catch (error) {
    return {
      failure: error instanceof Error ? error.message : String(error),
      unreadable: error instanceof UnreadablePhoto,
    }
  }
}

parentPort?.on('message', (question: Question) => {
  void answer(question).then((message) => {
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have no origin
    parentPort?.postMessage(message)
    clearAway()
  })
})
