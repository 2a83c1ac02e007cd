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
