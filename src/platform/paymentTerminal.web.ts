const storageKey = (saleId: string) => `terminal.${saleId}`;

/**
 * Returns what a payment device would answer to this sale, as JSON, with the total after discounts and expenses. Takes
 * no money: it stands in for a device during tests.
 */
function createReceipt(message: string): string {
  const { TotalPrice, PriceEffect } = JSON.parse(message);
  const share = PriceEffect ? (PriceEffect.Type === 2 ? -1 : 1) * PriceEffect.Rate : 0;
  const number = String(Date.now()).slice(-9);
  return JSON.stringify({
    Id: `sale-${number}`,
    TotalPrice: Number((TotalPrice * (1 + share / 100)).toFixed(2)),
    FinancialDocuments: [
      { InvoiceNo: `PVA${new Date().getFullYear()}${number}`, DocumentNo: `doc-${number}` },
    ],
  });
}

/**
 * Shows the dialog that stands in for a payment device, and doesn't wait. Pressing a button closes it and calls the
 * button's function; nothing else closes it.
 */
function showTestTerminal(message: string, buttons: Record<string, () => void>): void {
  const box = document.createElement('dialog');
  box.setAttribute('aria-label', 'Deneme Ödeme Cihazı');
  box.style.cssText =
    'border:0;border-radius:16px;padding:24px;font:18px sans-serif;text-align:center;width:280px';
  const { TotalPrice } = JSON.parse(createReceipt(message));
  box.innerHTML = '<p>Deneme Ödeme Cihazı</p><p style="font-size:32px;margin:16px"></p>';
  box.lastElementChild!.textContent = TotalPrice.toLocaleString('tr-TR', { minimumFractionDigits: 2 });
  for (const [text, press] of Object.entries(buttons)) {
    const button = document.createElement('button');
    button.textContent = text;
    button.style.cssText = 'display:block;width:100%;min-height:48px;margin-top:8px;font:inherit';
    button.onclick = () => {
      box.remove();
      press();
    };
    box.append(button);
  }
  box.oncancel = event => event.preventDefault();
  document.body.append(box);
  box.showModal();
}

/** Takes payments with a dialog, to try out what follows from them. */
const testTerminal = {
  /** Shows the test dialog and waits for its answer. Undefined if the payment is refused there. */
  requestPayment: (_packageId: string, saleId: string, message: string): Promise<string | undefined> =>
    new Promise(resolve => {
      /** Stores the payment's answer and returns it. */
      const take = () => {
        const text = createReceipt(message);
        localStorage.setItem(storageKey(saleId), text);
        return text;
      };
      showTestTerminal(message, {
        'Ödemeyi Al': () => resolve(take()),
        Reddet: () => resolve(undefined),
        'Al, Uygulamayı Kapat': () => {
          take();
          location.reload();
        },
      });
    }),
  readAnswer: async (saleId: string): Promise<string | undefined> =>
    localStorage.getItem(storageKey(saleId)) ?? undefined,
  deleteAnswer: async (saleId: string): Promise<void> => localStorage.removeItem(storageKey(saleId)),
};

/** Rejects every payment: browsers can't reach a payment device. */
const noTerminal: typeof testTerminal = {
  requestPayment: async () => {
    throw new Error('no payment terminal');
  },
  readAnswer: async () => undefined,
  deleteAnswer: async () => {},
};

export const paymentTerminal = process.env.EXPO_PUBLIC_TEST_TOOLS ? testTerminal : noTerminal;
