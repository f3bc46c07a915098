export { PartEditTip } from './part-edit-tip'
export { PartEditTipsBloc } from './part-edit-tips-bloc'
