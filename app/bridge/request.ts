/** `error` says why; `canceled` means that the operator dismissed a dialog. */
export type Failure = { ok: false; error?: string; code?: string; canceled?: true };
export type Result<Payload = unknown> = ({ ok: true } & Payload) | Failure;

/** Nothing had to be done, and that is no failure. */
export type Skipped = { skipped?: true; reason?: string };

/** A record whose owner checks its fields where it reads them. */
export type AnyRecord = Record<string, unknown>;

export interface Request<
  Channel extends string,
  Given extends unknown[],
  Sent extends unknown[],
  Reply,
> {
  channel: Channel;
  /** What is sent for what the page gave: defaults are applied in the page. */
  complete: (...given: Given) => Sent;
  /** What the page gets when nobody can answer it. */
  failed: (error: string) => Reply;
}

/**
 * The main process opens a file dialog for this request. Before that is there, folders are looked up,
 * and a blank that is typed meanwhile would be GO. So the page's keys do nothing until the answer
 * comes. Where a page asks in several pieces, it holds them itself, from the first piece to the last.
 */
export interface OpensFileDialog {
  fileDialog: 'holds keys' | 'page holds keys';
}

export const opensFileDialog = <Row extends object>(
  row: Row,
  fileDialog: OpensFileDialog['fileDialog'] = 'holds keys',
): Row & OpensFileDialog => ({ ...row, fileDialog });

/** Replies that have no room for a plain `Failure` say how they tell of one. */
type HowFailed<Reply> = Failure extends Reply ? [] : [failed: (error: string) => Reply];

export function request<Reply>(...[failed]: HowFailed<Reply>) {
  return <const Channel extends string, Given extends unknown[], Sent extends unknown[]>(
    channel: Channel,
    complete: (...given: Given) => [...Sent],
  ): Request<Channel, Given, [...Sent], Reply> => ({
    channel,
    complete,
    failed: failed ?? ((error) => ({ ok: false, error }) as Reply),
  });
}
