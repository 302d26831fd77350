// Two written lines are indexed, and a word is found in their ink.
//
// `Pen`, in tests/java, stands in for a device's pen, and knows the folder of the build. The exit
// status tells run.sh whether all went as expected: an application needs neither.

import com.quentacore.*;
import java.io.*;
import java.nio.channels.Channels;
import java.util.*;

public class FindWord {
    static class Finder extends InkSearchListener {
        volatile List<SearchResult> hits = new ArrayList<>();

        @Override
        public void configured(InkSearch search, int error) {
            if (error != InputMethod.Error.None) {
                throw new IllegalStateException(InputMethod.errorCodeToString(error));
            }
        }

        /** Comes on the ink search's own thread, before `search` returns. */
        @Override
        public void searchCallBack(List<SearchResult> results) {
            hits = results;
        }
    }

    public static void main(String[] arguments) throws IOException {
        Pen.Ink ink = new Pen.Ink();
        Pen.write(Pen.CURSIVE, "write blue ink on paper", "at 100 180", "write more ink")
                .forEach(line -> ink.strokes.addAll(line.strokes));
        InkField page = InkField.fromItemList(ink.items()); // it need not have been read
        System.out.println("Written: \"blue ink on paper\", and below it \"more ink\"");

        InputMethodConfig config = new InputMethodConfig();
        config.addResource(Pen.BUILD + "/resources/en_US-ak-cur.res");
        Finder finder = new Finder();
        InkSearch search = new InkSearch();
        search.setListener(finder);
        search.setConfig(config);

        ByteArrayOutputStream index = new ByteArrayOutputStream(); // to be kept with the page
        search.buildIndex(page, Channels.newChannel(index), (short) 0); // there are no flags
        search.search(page, "ink", Channels.newChannel(new ByteArrayInputStream(index.toByteArray())));
        search.delete(); // with a listener it is never collected

        for (SearchResult hit : finder.hits) {
            InkRange found = hit.getInputRange();
            Rect place = found.boundingRect();
            System.out.printf("Found \"%s\": %d strokes at x %.0f, y %.0f%n", hit.getLabel(),
                    found.rangeCount(), place.getX(), place.getY());
        }
        System.exit(finder.hits.size() == 2 ? 0 : 1);
    }
}
