import type { ReactNode } from 'react'
import type { LoadedBloc } from '../../core/loaded-bloc'
import { useStateOf } from '../../core/use-state-of'
import { GoneState } from '../error-state/gone-state'
import { ErrorState } from '../error-state/error-state'
import { Loader } from '../loader/loader'

interface LoadedProps<Data> {
  of: LoadedBloc<Data>
  /** Until it is there. */
  placeholder?: ReactNode
  /** What is said when it fails. */
  errorText?: string
  /** What is said when it no longer exists. */
  goneText?: string
  children: (data: Data) => ReactNode
}

/** Draws what was loaded; until then that it is coming, that it failed and can be tried again, or that it is gone. */
export function Loaded<Data>({
  of: bloc,
  placeholder = <Loader placement="page" />,
  errorText,
  goneText,
  children,
}: LoadedProps<Data>) {
  const { status, data } = useStateOf(bloc)
  if (status === 'gone') return <GoneState text={goneText} />
  const hasFailed = status === 'error'
  return (
    <>
      {hasFailed && <ErrorState compact={data !== null} text={errorText} onRetry={() => void bloc.retry()} />}
      {data !== null ? children(data) : !hasFailed && placeholder}
    </>
  )
}
