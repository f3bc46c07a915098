import type { Page } from '@playwright/test'

/** Prints one line of the report. `limit`: which values are acceptable, for example "at most 50". */
export function printResult(label: string, value: number, unit: string, limit: string): void {
  const digits = Number.isInteger(value) || value >= 100 ? 0 : 2
  console.log(`    ${label}: ${value.toFixed(digits)} ${unit} (${limit})`)
}

export interface FrameTiming {
  /** Times from each frame to the next, the shortest first. */
  readonly frameTimesMs: readonly number[]
  /**
   * Longest CPU time of a single task on the page's main thread. Waiting for other processes doesn't count.
   */
  readonly longestTaskMs: number
  /** Frames per second, at most 60. A frame counts as dropped only if a task of the page has delayed it. */
  readonly framesPerSecond: number
}

/** Measures how smoothly the page moves during `action`. */
export async function recordFrames(page: Page, action: () => Promise<unknown>): Promise<FrameTiming> {
  const browser = page.context().browser()!
  await browser.startTracing(page, { categories: ['toplevel', 'disabled-by-default-devtools.timeline'] })
  await page.evaluate(() => {
    const recording = { frames: [] as number[], isOver: false }
    Object.assign(window, { recording })
    let lastFrameTime = performance.now()
    const recordFrame = (now: number) => {
      recording.frames.push(now - lastFrameTime)
      lastFrameTime = now
      if (!recording.isOver) requestAnimationFrame(recordFrame)
    }
    requestAnimationFrame(recordFrame)
  })
  await action()
  const frameTimesMs = await page.evaluate(() => {
    const { recording } = window as unknown as { recording: { frames: number[]; isOver: boolean } }
    recording.isOver = true
    return recording.frames.slice(1).toSorted((a, b) => a - b)
  })
  const tasks = taskDurationsMs(await browser.stopTracing())
  const seconds = frameTimesMs.reduce((sum, frame) => sum + frame, 0) / 1000
  const droppedFrames = tasks.reduce((sum, task) => sum + Math.floor(task / (1000 / 60)), 0)
  return { frameTimesMs, longestTaskMs: Math.max(...tasks), framesPerSecond: 60 - droppedFrames / seconds }
}

interface TraceEvent {
  readonly name: string
  readonly pid: number
  readonly tid: number
  /** CPU time of the thread, in microseconds. */
  readonly tdur?: number
  readonly args: { readonly name?: string }
}

/** Returns the CPU time of each task on the page's main thread. */
function taskDurationsMs(trace: Buffer): readonly number[] {
  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: readonly TraceEvent[] }
  const page = traceEvents.find(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain')!
  return traceEvents
    .filter(({ name, pid, tid }) => name === 'RunTask' && pid === page.pid && tid === page.tid)
    .map(({ tdur = 0 }) => tdur / 1000)
}

/** Returns the percentage of frames that took less than `limitMs`. */
export function percentOfFramesWithin({ frameTimesMs }: FrameTiming, limitMs: number): number {
  return (frameTimesMs.filter((frame) => frame < limitMs).length / frameTimesMs.length) * 100
}

export async function throttleCpu(page: Page, rate: number): Promise<void> {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate })
}

/** Simulates a slow mobile network. */
export async function throttleNetwork(page: Page): Promise<void> {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Network.enable')
  await devTools.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 150,
    downloadThroughput: 200_000,
    uploadThroughput: 94_000,
  })
}

/** Flings the page upwards `flingCount` times, and waits after each fling until the page has slowed down. */
export async function scroll(page: Page, flingCount: number): Promise<void> {
  const devTools = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    devTools.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 195, y }] })
  for (let index = 0; index < flingCount; index++) {
    await touch('touchStart', 700)
    for (let y = 620; y >= 140; y -= 80) {
      await touch('touchMove', y)
      await page.waitForTimeout(8)
    }
    await touch('touchEnd')
    await page.waitForTimeout(500)
  }
}

export const median = (values: readonly number[]): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

/** Returns the memory that the page uses, including its elements, but without compiled code. */
export async function measureHeapBytes(page: Page): Promise<number> {
  const devTools = await page.context().newCDPSession(page)
  let snapshotJson = ''
  devTools.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => (snapshotJson += chunk))
  // One garbage collection isn't enough: some objects are freed only after others.
  for (let time = 0; time < 3; time++) await devTools.send('HeapProfiler.collectGarbage')
  await devTools.send('HeapProfiler.takeHeapSnapshot', { reportProgress: false })
  await devTools.detach()
  const { snapshot, nodes } = JSON.parse(snapshotJson) as {
    snapshot: { meta: { node_fields: string[]; node_types: [string[]] } }
    nodes: number[]
  }
  const { node_fields: fields, node_types: nodeTypes } = snapshot.meta
  const [typeOffset, sizeOffset] = [fields.indexOf('type'), fields.indexOf('self_size')]
  const codeType = nodeTypes[0].indexOf('code')
  let bytes = 0
  for (let node = 0; node < nodes.length; node += fields.length)
    if (nodes[node + typeOffset] !== codeType) bytes += nodes[node + sizeOffset]!
  return bytes
}
