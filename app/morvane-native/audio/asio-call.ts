import type { AsioControlPanel, AsioDriverRequest } from '../../bridge/requests/asio';
import { errorText } from '../../morvane-core/error-text';
import type { LoadedModule } from '../load-module';
import type { AsioModule } from './native/modules/asio-module';

/** The module that ships with the application has no control panel; one for real drivers may. */
export interface AnyAsioModule extends AsioModule {
  openAsioControlPanel(request: AsioDriverRequest): AsioControlPanel;
}

interface AsioFailure {
  ok: false;
  backend: 'asio';
  status: string;
  error: string;
  lastError: string;
}

/** How an operation names what went wrong with it. */
export interface FailureWords {
  /** Said when the module doesn't have the operation. */
  lacks: string;
  missing: string;
  threw: string;
  /** What all its failures tell beside the reason. */
  more?: object;
}

/** `name` begins the status of each failure. */
export const failureWords = (name: string, lacks: string): FailureWords => ({
  lacks: `ASIO native ${lacks} function is unavailable`,
  missing: `${name}_unavailable`,
  threw: `${name}_exception`,
});

/** Calls the module; answers also when it is missing, lacks the operation or throws. */
export type AsioCall = <Name extends keyof AnyAsioModule>(
  name: Name,
  words: FailureWords,
  read: () => Parameters<AnyAsioModule[Name]>,
) => ReturnType<AnyAsioModule[Name]> | AsioFailure;

export function createAsioCall({ module, error }: LoadedModule<AnyAsioModule>): AsioCall {
  return (name, words, read) => {
    const failure = (status: string, why: string): AsioFailure => ({
      ok: false,
      backend: 'asio',
      status,
      error: why,
      lastError: why,
      ...words.more,
    });
    const operation = module?.[name] as
      | ((...args: unknown[]) => ReturnType<AnyAsioModule[typeof name]>)
      | undefined;
    if (!operation) return failure(words.missing, error ?? words.lacks);
    try {
      return operation(...read());
    } catch (thrown) {
      return failure(words.threw, errorText(thrown));
    }
  };
}
