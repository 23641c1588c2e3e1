// Wine lacks one socket option, and without this every request would fail for it.
import net from 'node:net';

net.Socket.prototype.setKeepAlive = function setKeepAlive() {
  return this;
};
