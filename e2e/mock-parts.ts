import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import type { PomScansSummaryQuery, UserPartsDataQuery } from '../src/core/api/types.generated'

interface MockedParts {
  /** Number of bricks in a quick-play scan, made two days ago. */
  readonly quickPlayPartCount?: number
  /** Number of bricks and of reviewed bricks in each pocket, from the newest pocket to the oldest. */
  readonly pockets?: readonly (readonly [parts: number, reviewed: number])[]
  /** How many of the pockets are being transferred to another user. */
  readonly transferredPocketCount?: number
  /** File names of the pictures of the user's sets. */
  readonly sets?: readonly string[]
}

/** Number of bricks and of reviewed bricks in each of nine pockets. */
export const samplePockets = [
  [37, 0],
  [37, 37],
  [34, 34],
  [42, 39],
  [36, 21],
  [38, 38],
  [80, 48],
  [40, 40],
  [36, 36],
] as const

const samples = ['04', '02', '03', '01']

/** Mocks the responses about the user's bricks, so that they needn't be scanned first. */
export async function mockParts(page: Page, parts: MockedParts): Promise<void> {
  const { quickPlayPartCount = 0, pockets = [], sets = [], transferredPocketCount = 0 } = parts
  const pictureOf = (url: string) => {
    const image = { __typename: 'Image' as const, url, width: 327, height: 436 }
    return { __typename: 'POMMedia' as const, main_image: image, image_preview: image }
  }
  const photoOf = (index: number) => pictureOf(`/made-up/${samples[index % samples.length]}.jpg`)
  const sum = (numbers: readonly number[]) => numbers.reduce((total, count) => total + count, 0)

  const mockedResponses: Record<string, object> = {
    UserPartsData: {
      __typename: 'Query',
      user_parts_data: {
        __typename: 'UserPartsData',
        current_scan: {
          __typename: 'CurrentScanData',
          brick_count: quickPlayPartCount,
          last_change: 1,
          scan_date: new Date(Date.now() - 2 * 86_400_000).toISOString(),
          is_demo: false,
          // No pocket may have this photo. Otherwise the app would conclude that the scan has become that
          // pocket.
          media: pictureOf('/made-up/04.jpg?scan'),
        },
        multiscan: {
          __typename: 'PocketsData',
          total_brick_count: sum(pockets.map(([total]) => total)),
          total_scan_count: pockets.length,
          last_change: 1,
          verified_part_count: sum(pockets.map(([, reviewed]) => reviewed)),
          items: pockets.map(([brick_count], index) => ({
            __typename: 'PocketData',
            brick_count,
            scan_number: pockets.length - index,
            media: photoOf(index),
          })),
        },
        user_sets: {
          __typename: 'SetsData',
          total_brick_count: sets.length * 123,
          total_set_count: sets.length,
          last_change: 1,
          items: sets.map((name) => ({
            __typename: 'SetData',
            brick_count: 123,
            media: pictureOf(`/pictures/ideas/${name}.webp`),
          })),
        },
      },
    } satisfies UserPartsDataQuery,
    PomScansSummary: {
      __typename: 'Query',
      user_scans_summary: pockets.map(([total_parts, verified_part_count], index) => ({
        __typename: 'POMScan',
        scan_id: `00000000-0000-4000-8000-00000000000${index}`,
        scan_number: pockets.length - index,
        scan_name: '',
        scan_date: new Date().toISOString(),
        export_id:
          index >= pockets.length - transferredPocketCount ? '00000000-0000-4000-8000-0000000000ff' : null,
        validation: null,
        total_parts,
        total_parts_all: total_parts,
        verified_part_count,
        media: photoOf(index),
      })),
    } satisfies PomScansSummaryQuery,
  }
  await page.route('/made-up/*', async (route) => {
    const name = new URL(route.request().url()).pathname.split('/').at(-1)!
    const body = await readFile(new URL(`../server/bricks/samples/${name}`, import.meta.url))
    await route.fulfill({ body, contentType: 'image/jpeg' })
  })
  await page.route('/graphql', async (route) => {
    const data = mockedResponses[route.request().postDataJSON().operationName as string]
    await (data ? route.fulfill({ json: { data } }) : route.fallback())
  })
}
