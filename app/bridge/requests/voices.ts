/** What both native engines know of their voices. */

/** The one band that a voice's equaliser has. */
export interface VoiceEq {
  enabled: boolean;
  frequency: number;
  gainDb: number;
  q: number;
}

/** The spectrum and the levels of one voice. */
export interface VoiceTelemetry {
  ok?: boolean;
  backend?: 'wasapi' | 'asio';
  status?: string;
  error?: string | null;
  lastError?: string | null;
  fftReady?: boolean;
  sampleCount?: number;
  fftSize?: number;
  bins: number[];
  binFrequencies?: number[];
  /** Names a scale in dBFS; without it the bins go from 0 to 1. */
  rtaFormat?: string;
  inputPeak?: number;
  outputPeak?: number;
  peakBandDbfs?: number;
}
