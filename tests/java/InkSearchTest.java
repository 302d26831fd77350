import static org.junit.Assert.*;

import com.quentacore.*;
import java.io.*;
import java.lang.ref.WeakReference;
import java.nio.ByteBuffer;
import java.nio.channels.*;
import java.util.*;
import java.util.concurrent.CopyOnWriteArrayList;
import java.util.function.ToIntFunction;
import org.junit.Test;

/** Handwriting is indexed into a channel, and words are found from one. */
public class InkSearchTest {
    private static class Finder extends InkSearchListener {
        volatile List<SearchResult> hits;

        @Override
        public void searchCallBack(List<SearchResult> results) {
            hits = results;
        }
    }

    /** Moves no bytes, and answers what it is told to. */
    private static final class OddChannel implements ByteChannel {
        private final ToIntFunction<ByteBuffer> answer;

        OddChannel(ToIntFunction<ByteBuffer> answer) {
            this.answer = answer;
        }

        @Override
        public int read(ByteBuffer bytes) {
            return answer.applyAsInt(bytes);
        }

        @Override
        public int write(ByteBuffer bytes) {
            return answer.applyAsInt(bytes);
        }

        @Override
        public boolean isOpen() {
            return true;
        }

        @Override
        public void close() {}
    }

    private final InkField page = InkField.fromItemList(
            Pen.write(Pen.CURSIVE, "write blue ink on paper").get(0).items());

    static InkSearch configured(InkSearchListener listener) {
        InkSearch search = new InkSearch();
        search.setConfig(Pen.config(Pen.CURSIVE));
        search.setListener(listener);
        return search;
    }

    static ReadableByteChannel channel(byte[] bytes) {
        return Channels.newChannel(new ByteArrayInputStream(bytes));
    }

    private byte[] index(InkSearch search) throws IOException {
        ByteArrayOutputStream bytes = new ByteArrayOutputStream();
        search.buildIndex(page, Channels.newChannel(bytes), (short) 0);
        return bytes.toByteArray();
    }

    private void assertFinds(InkSearch search, Finder finder) throws IOException {
        finder.hits = null;
        search.search(page, "ink", channel(index(search)));
        assertEquals(1, finder.hits.size());
    }

    @Test
    public void aWordIsFoundAndTheListStaysGood() throws IOException {
        InkSearch indexer = configured(null);
        byte[] index = index(indexer);
        indexer.delete();

        Finder finder = new Finder();
        InkSearch search = configured(finder);
        search.search(page, "paper", channel(index));
        List<SearchResult> first = finder.hits;
        search.search(page, "pencil", channel(index));
        search.delete();
        Garbage.collect();
        assertTrue(finder.hits.isEmpty());
        assertEquals(1, first.size());
        assertEquals("paper", first.get(0).getLabel());
        assertTrue(first.get(0).getInputRange().contains(new InkRange(page.items().get(page.items().size() - 1))));
    }

    @Test
    public void thousandsOfSearchesLeaveNoReferences() throws IOException {
        Finder finder = new Finder();
        InkSearch search = configured(finder);
        byte[] index = index(search);
        List<WeakReference<Object>> passed = new ArrayList<>();
        for (int i = 0; i < 2000; i++) {
            ReadableByteChannel channel = channel(index);
            search.search(page, "ink", channel);
            passed.add(new WeakReference<>(channel));
            passed.add(new WeakReference<>(finder.hits));
        }
        finder.hits = null;
        passed.forEach(each -> Garbage.assertCollected("a channel or a list", each));
        search.delete();
    }

    @Test
    public void aChannelThatThrowsEndsItsCallAndNoOther() throws IOException {
        Finder finder = new Finder();
        InkSearch search = configured(finder);
        ReadableByteChannel closed = channel(index(search));
        closed.close();
        assertThrows(ClosedChannelException.class, () -> search.search(page, "ink", closed));
        try (FileOutputStream full = new FileOutputStream("/dev/full")) {
            assertThrows(IOException.class, () -> search.buildIndex(page, full.getChannel(), (short) 0));
        }
        for (int answer : new int[] {-5, 0, Integer.MAX_VALUE}) {
            OddChannel odd = new OddChannel(bytes -> answer);
            assertThrows(IOException.class, () -> search.buildIndex(page, odd, (short) 0));
            assertThrows(IOException.class, () -> search.search(page, "ink", odd));
        }
        byte[] index = index(search);
        ReadableByteChannel cut = channel(Arrays.copyOf(index, index.length / 2));
        assertThrows(IOException.class, () -> search.search(page, "ink", cut));
        assertNull("no hits are no answer", finder.hits);
        assertFinds(search, finder);
        search.delete();
    }

    @Test
    public void aListenerThatThrowsStopsTheRunAndHearsTheNext() throws IOException {
        List<String> heard = new CopyOnWriteArrayList<>();
        Finder finder = new Finder() {
            void hear(String what) {
                if (!heard.contains(what)) {
                    heard.add(what);
                    throw new IllegalStateException(what);
                }
            }

            @Override
            public void configured(InkSearch search, int error) {
                hear("configured " + error);
            }

            @Override
            public boolean indexingProgress(int done, int total) {
                hear("progress");
                return true;
            }

            @Override
            public void searchCanceled() {
                hear("canceled");
            }
        };
        InkSearch search = configured(finder);
        assertThrows(IllegalStateException.class, () -> search.setConfig(Pen.config("nowhere")));
        search.delete();
        InkSearch second = configured(finder);
        assertEquals(0, index(second).length);
        assertEquals(Arrays.asList("configured 6", "progress", "canceled"), heard);
        assertFinds(second, finder);
        second.delete();
    }

    @Test
    public void aCallbackCanNotDeleteItsInkSearch() throws IOException {
        InkSearch search = configured(null);
        Set<String> refused = Collections.synchronizedSet(new TreeSet<>());
        java.util.function.Consumer<String> tryIn = callback -> {
            assertThrows(RuntimeException.class, search::delete);
            new InkSearch(search).delete();
            refused.add(callback);
        };
        Finder finder = new Finder() {
            @Override
            public void configured(InkSearch source, int error) {
                assertSame(search, source);
                tryIn.accept("configured");
            }

            @Override
            public boolean searchProgress(int done, int total) {
                tryIn.accept("progress");
                return true;
            }
        };
        search.setListener(finder);
        search.setConfig(Pen.config(Pen.CURSIVE));
        search.buildIndex(page, new OddChannel(bytes -> {
            tryIn.accept("channel");
            return bytes.remaining();
        }), (short) 0);
        assertFinds(search, finder);
        assertEquals("[channel, configured, progress]", refused.toString());
        search.delete();
    }

    @Test
    public void searchesListenersAndCopiesGoInAnyOrder() throws IOException {
        Finder finder = new Finder();
        InkSearch first = configured(finder);
        InkSearch second = configured(finder);
        InkSearch copy = new InkSearch(second);
        InkSearchListener twin = new InkSearchListener(finder);
        first.delete();
        second.delete();
        assertFinds(copy, finder);

        ListSearchResult none = new ListSearchResult();
        quentacoreJNI.InkSearchListener_searchCallBack(InkSearchListener.getCPtr(twin), twin,
                ListSearchResult.getCPtr(none), none);
        assertTrue(finder.hits.isEmpty());

        copy.cancel();
        finder.delete();
        WeakReference<Object> deleted = new WeakReference<>(finder);
        finder = null;
        Garbage.assertCollected("a listener that was deleted while set", deleted);
        assertTrue(quentacoreJNI.InkSearchListener_searchProgress(InkSearchListener.getCPtr(twin), twin, 1, 2));

        finder = new Finder();
        copy.setListener(finder);
        assertFinds(copy, finder);
        List<WeakReference<Object>> last =
                Arrays.asList(new WeakReference<>(finder), new WeakReference<>(copy));
        copy.delete();
        copy = null;
        finder = null;
        last.forEach(each -> Garbage.assertCollected("a deleted search and its listener", each));
    }
}
