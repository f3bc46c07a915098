import type { Messages } from './messages'
import { createNumberFormatter } from './plural'

const number = createNumberFormatter('zh')

export { default as texts } from '../texts/zh.json'
export { withWordBreaks as withLineBreaks } from './word-breaks'

export const messages: Messages = {
  pocketNumberLabel: ({ count }) => `口袋 #${count}`,
  pileInPocketNotice: ({ count }) => `你的另一堆积木放进了口袋 #${count}`,
  userBlockedNotice: ({ name }) => `已屏蔽 @${name}`,
  blockUserAction: ({ name }) => `屏蔽 @${name}`,
  newCollectibleInSet: ({ set }) => `“${set}”系列里多了一件新藏品！`,
  puzzlesCountLead: ({ count }) => `${count} 个谜题，`,
  ideasCountTail: ({ count }) => `${count} 个创意`,
  morePuzzlesToGo: ({ count }) => `还剩 ${count} 个谜题`,
  reviewedOfTotal: ({ done, total }) => `已检查 ${done}/${total}`,
  bricksReviewedOfTotal: ({ done, total }) => `已检查 ${done}/${total} 块积木`,
  bricksReviewedPercent: ({ percent }) => `已检查 ${percent}% 的积木`,
  pickedOfTotal: ({ done, total }) => `已挑选 ${done}/${total}`,
  pickPieces: ({ count }) => `挑选 ${count} 个零件`,
  totalCount: ({ count }) => `共 ${number(count)} 个`,
  matchPercent: ({ percent }) => `匹配度 ${percent}%`,
  daysAgo: ({ count }) => `${count} 天前`,
  scansCount: ({ count }) => `${count} 次扫描`,
  bricksCount: ({ count }) => `${count} 块积木`,
  partsCount: ({ count }) => `${count} 个零件`,
  moreToReveal: ({ count }) => `还能揭开 ${count} 块`,
  pocketsAndBricksCount: ({ pockets, bricks }) => `${pockets} 个口袋，${bricks} 块积木`,
  photosCount: ({ count }) => `${count} 张照片`,
  resultsCount: ({ count }) => `${count} 个结果`,
  kindInGroup: ({ group, kind }) => `${group}、${kind}`,
  followersCaption: () => '粉丝',
  followingsCaption: () => '关注',
  partsScannedCaption: () => '已扫描零件',
  bricksInPocketsCaption: () => '口袋中的积木',
  bricksInSetsCaption: () => '套装中的积木',
}
