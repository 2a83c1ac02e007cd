import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';

export function startStatusClock({ clock }: Needs<'clock'>): void {
  const place = findElement('statusClock');
  const digits = '2-digit';
  const show = () => {
    const time = clock.date();
    place.textContent = time.toLocaleTimeString([], {
      hour: digits,
      minute: digits,
      second: digits,
    });
  };
  show();
  clock.every(1000, show);
}

/** Shows how busy the machine is with the application, or a guess from what runs. */
export function startStatusSystemMeter({
  bridge,
  clock,
  playback,
}: Needs<'bridge' | 'clock' | 'playback'>): void {
  const value = findElement('statusCpuValue');
  const meter = findElement('statusCpuMeter');
  const show = async () => {
    let percent: number | null = null;
    try {
      const reply = await bridge.getAppCpuUsage();
      percent = reply.ok ? reply.percent : Math.round(playback.activeCues().length * 0.75);
    } catch (error) {
      console.warn('The activity of the application is unknown', error);
    }
    value.textContent = percent === null ? '--%' : `${Math.min(percent, 100)}%`;
    meter.style.width = `${Math.min(percent ?? 0, 100)}%`;
  };
  show();
  clock.every(2500, show);
}
