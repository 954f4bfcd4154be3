import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

/** One phone's way to the service, which can break at any moment; `servicePort` may change when the service starts again. */
export async function openLine(servicePort: () => number) {
  const open = new Set<Socket>();
  let broken = false;
  let arrivedBytes = 0;

  const join = (from: Socket, to: Socket) => {
    open.add(from);
    from.pipe(to);
    // The close that follows tells all there is to know.
    from.on('error', () => {});
    from.on('close', () => {
      open.delete(from);
      to.destroy();
    });
  };
  const server = createServer((phone) => {
    if (broken) {
      phone.destroy();
      return;
    }
    const service = connect(servicePort(), 'localhost');
    join(phone, service);
    service.on('data', (part) => (arrivedBytes += part.length));
    join(service, phone);
  });
  await new Promise<void>((resolve) => void server.listen(0, resolve));

  const cut = () => {
    broken = true;
    for (const socket of open) socket.destroy();
  };
  return {
    port: (server.address() as AddressInfo).port,
    cut,
    mend: () => {
      broken = false;
    },
    isBroken: () => broken,
    /** What has come from the service so far, as packed as it came. */
    arrivedBytes: () => arrivedBytes,
    close: () => {
      cut();
      return new Promise((resolve) => void server.close(resolve));
    },
  };
}
