import type { ReactNode } from 'react'
import type { LoadedBloc } from '../../core/loaded-bloc'
import { useStateOf } from '../../core/use-state-of'
import { GoneState } from '../error-state/gone-state'
import { ErrorState } from '../error-state/error-state'
import { Loader } from '../loader/loader'

interface LoadedProps<Data> {
  of: LoadedBloc<Data>
  /** Shown until the data has loaded. */
  placeholder?: ReactNode
  /** Error message when loading fails. */
  errorText?: string
  /** Message when the data no longer exists. */
  goneText?: string
  children: (data: Data) => ReactNode
}

/**
 * Renders the data of a `LoadedBloc`, or a placeholder, an error with a retry button, or a message that the
 * data is gone.
 */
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
