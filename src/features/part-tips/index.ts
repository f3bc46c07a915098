export { PartEditTip } from './part-edit-tip'
export { PartEditTipsBloc, type TipType } from './part-edit-tips-bloc'
