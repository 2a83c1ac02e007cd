/** Keeps the wheel from moving what lies behind the inspector when that is at its end. */
export function bindPropertiesWheelBoundaryGuard(): void {
  const panes = document.querySelectorAll('.inspector-content, .properties-tabs');
  for (const pane of panes) {
    pane.addEventListener('wheel', (event) => guard(pane, event as WheelEvent), { passive: false });
  }
}

function guard({ scrollTop, scrollHeight, clientHeight }: Element, event: WheelEvent): void {
  const { ctrlKey, deltaY } = event;
  if (ctrlKey || deltaY === 0) return;
  const most = Math.max(0, scrollHeight - clientHeight);
  const isAtEnd = deltaY < 0 ? scrollTop <= 0 : scrollTop >= most - 1;
  if (most > 0 && !isAtEnd) return;
  event.preventDefault();
  event.stopPropagation();
}
