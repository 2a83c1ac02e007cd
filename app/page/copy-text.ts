/** Puts a text on the clipboard after a key or click. Answers whether the browser let us. */
export function copyText(text: string): boolean {
  // Pages from files may not use `navigator.clipboard`, but the copy command asks us for the text.
  const handOver = (event: ClipboardEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    event.clipboardData?.setData('text/plain', text);
  };
  window.addEventListener('copy', handOver, { capture: true });
  try {
    return document.execCommand('copy');
  } finally {
    window.removeEventListener('copy', handOver, { capture: true });
  }
}
